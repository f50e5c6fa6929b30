-- Runs after the rows of a backup, in the same transaction.

-- The files themselves have yet to come: `npm run files load`.
set session_replication_role = replica;
update storage.objects set version = null where version is not null;
set session_replication_role = origin;

-- Whatever the project opened by itself: without a place of their own in the migrations, visitors write nowhere.
do $$
declare
  open_tables text := (
    select string_agg(oid::regclass::text, ', ') from pg_class
    where relnamespace in ('public'::regnamespace, 'app'::regnamespace) and relkind in ('r', 'p', 'v')
      and (has_table_privilege('anon', oid, 'delete, truncate') or has_any_column_privilege('anon', oid, 'insert, update'))
  );
begin
  if open_tables is not null then
    raise exception 'Nothing was loaded, because visitors could write to %.', open_tables
      using hint = 'Let the migrations make the tables: a backup brings rows alone.';
  end if;
end $$;

select app.ask_again_for_payment_details();
