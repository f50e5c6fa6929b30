-- Birthdays that members choose to celebrate with the town: a day and a month, never a year.

create table public.birthday_preferences (
  user_id     uuid primary key references public.profiles on delete cascade,
  birth_day   smallint,
  birth_month smallint,
  enabled     boolean not null default false,
  check ((birth_day is null) = (birth_month is null)),
  check (birth_day is not null or not enabled),
  -- 29 February is a birthday.
  check (birth_month between 1 and 12),
  check (birth_day between 1 and (array[31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31])[birth_month])
);
-- Every open page asks for one day of it.
create index on public.birthday_preferences (birth_month, birth_day) where enabled;
alter table public.birthday_preferences enable row level security;

-- Written by set_my_birthday alone.
create policy "members read their own" on public.birthday_preferences for select to authenticated
  using (user_id = (select auth.uid()));
grant select on public.birthday_preferences to authenticated;

-- Suspended members, too, may stop sharing theirs.
create function public.set_my_birthday(p_day int, p_month int, p_enabled boolean) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := case when p_enabled then app.require_write() else auth.uid() end;
begin
  perform app.keep_pace('birthday', 30, '1 minute');
  insert into birthday_preferences (user_id, birth_day, birth_month, enabled)
  values (me, p_day, p_month, coalesce(p_enabled, false))
  on conflict (user_id) do update set
    birth_day = excluded.birth_day, birth_month = excluded.birth_month, enabled = excluded.enabled;
exception when check_violation or numeric_value_out_of_range then
  raise exception 'Choose a day and a month of the calendar.';
when foreign_key_violation then
  -- Whoever has no profile has none to switch off.
end $$;
grant execute on function public.set_my_birthday to authenticated;


-- Today -----------------------------------------------------------------------------------------------------

-- The last day of the month's that is celebrated on this date: who was born on 29 February celebrates a day earlier in
-- most years.
create function app.last_birthday(p_on date) returns int
language sql stable as $$
  select case when to_char(p_on, 'MMDD') = '0228' and extract(month from p_on + 1) = 3 then 29
    else extract(day from p_on)::int end
$$;

-- Who celebrates today in Nigeria; the shout-out comes at six in the morning. Visitors too.
create function public.birthday_today()
returns table (user_id uuid, display_name text, message text, celebrated_on date)
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  today date := app.lagos_day();
  -- Constants of their own, so that the index answers.
  this_month int := extract(month from today);
  first_day int := extract(day from today);
  last_day int := app.last_birthday(today);
  shout_out text := case when (now() at time zone 'Africa/Lagos')::time < '06:00' then ''
    else 'Ẹ kú ọjọ́ ìbí! The whole Tavro family is glad that you are one of us. Health, joy and many good years to you.' end;
begin
  return query
    select b.user_id, p.display_name, shout_out, today
    from birthday_preferences b join profiles p on p.id = b.user_id
    where b.enabled and b.birth_month = this_month and b.birth_day between first_day and last_day
    order by p.display_name collate "und-x-icu", b.user_id;
end $$;
grant execute on function public.birthday_today to anon, authenticated;

-- Open pages hear that today's list has changed, and not whose birthday it was about.
create table public.tav_birthday_news (
  day     date primary key,
  changes int not null default 1
);
alter table public.tav_birthday_news enable row level security;
create policy "everyone reads" on public.tav_birthday_news for select to anon, authenticated using (true);
grant select on public.tav_birthday_news to anon, authenticated;
alter publication supabase_realtime add table public.tav_birthday_news;

create function app.tell_birthdays() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  today date := app.lagos_day();
  changed birthday_preferences;
begin
  foreach changed in array array[old, new] loop
    if changed.enabled and changed.birth_month = extract(month from today)
      and changed.birth_day between extract(day from today) and app.last_birthday(today)
    then
      insert into tav_birthday_news as news (day) values (today)
      on conflict (day) do update set changes = news.changes + 1;
      return null;
    end if;
  end loop;
  return null;
end $$;
create trigger tell_birthdays after insert or update or delete on public.birthday_preferences
  for each row execute function app.tell_birthdays();
