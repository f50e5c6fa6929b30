-- Runs in a new project before the rows of a backup are loaded, in the same transaction: takes out what the migrations
-- have put into the tables, for the backup brings it too.

set session_replication_role = replica;

do $$
begin
  if exists (select from auth.users) then
    raise exception 'Nothing was loaded, because this project has members already.'
      using hint = 'A backup goes into a new project, before anybody has signed in there.';
  end if;
  execute (
    select 'truncate ' || string_agg(format('%I.%I', schemaname, tablename), ', ')
    from pg_tables where schemaname in ('public', 'app')
  );
end $$;
