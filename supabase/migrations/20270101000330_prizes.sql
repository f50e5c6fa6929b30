-- The monthly prizes.

-- What the site tells one member: a prize won, paid or lost. Whatever writes a row here, the member hears of it in the
-- inbox and on the phone. A title that begins with "🎉" gets a button to the prizes, so it is for winners alone.
create table public.member_notices (
  id         uuid primary key default gen_random_uuid(),
  user_id    uuid not null references auth.users on delete cascade,
  title      text not null check (char_length(title) between 1 and 200),
  body       text not null default '',
  created_at timestamptz not null default now(),
  read_at    timestamptz
);
create index on public.member_notices (user_id, created_at desc);
create index on public.member_notices (user_id) where read_at is null;
alter table public.member_notices enable row level security;

create policy "the member reads" on public.member_notices for select to authenticated
  using (user_id = (select auth.uid()));
create policy "the member marks as read" on public.member_notices for update to authenticated
  using (user_id = (select auth.uid()));
grant select, update (read_at) on public.member_notices to authenticated;

alter publication supabase_realtime add table public.member_notices;
