-- The weekly referral challenge: who brings neighbours along that take part.

create function app.week_of(p_day date) returns date
language sql immutable as $$ select p_day - (extract(isodow from p_day)::int - 1) $$;

create table app.referral_codes (
  member_id uuid primary key references auth.users on delete cascade,
  code      text not null unique default replace(gen_random_uuid()::text, '-', '')
);

-- Who invited whom; a member is new once.
create table app.referrals (
  invitee_id uuid primary key references auth.users on delete cascade,
  inviter_id uuid not null references auth.users on delete cascade,
  created_at timestamptz not null default now()
);
create index on app.referrals (created_at);
create index on app.referrals (inviter_id, created_at);

create table app.referral_weeks (
  -- A Monday.
  week_start date primary key,
  winner_id  uuid references auth.users on delete set null,
  tokens     int not null default 0,
  -- `unclaimed`: nobody was eligible.
  status     text not null check (status in ('review', 'approved', 'paid', 'rejected', 'unclaimed')),
  note       text
);
create index on app.referral_weeks (winner_id);

-- An error would make the page ask again and again, so whoever earns nothing is told "no".
create function public.tav_referral_claim(p_code text) returns jsonb
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := auth.uid();
  inviter uuid := (select member_id from referral_codes where code = p_code);
  joined timestamptz := (select created_at from auth.users where id = me);
begin
  -- Only accounts of this week are new, and nobody is brought along by somebody who came later.
  if inviter is null or inviter = me or joined < now() - interval '7 days'
    or joined <= (select created_at from auth.users where id = inviter)
  then
    return '{"claimed": false}';
  end if;
  insert into referrals (invitee_id, inviter_id) values (me, inviter) on conflict do nothing;
  return jsonb_build_object('claimed', found);
end $$;


-- Tokens ----------------------------------------------------------------------------------------------------

-- Counting what a whole town has done in a week takes long, and every open page asks: so it is done once a minute, and
-- kept. Worth nothing after a crash, so it costs no log.
create unlogged table app.week_tokens (
  week      date not null,
  member_id uuid not null references auth.users on delete cascade,
  tokens    int not null,
  primary key (week, member_id)
);
create index on app.week_tokens (member_id);
create unlogged table app.week_boards (
  week       date primary key,
  counted_at timestamptz not null default now(),
  top_tokens jsonb not null default '[]',
  leaders    jsonb not null default '[]'
);

-- What new members of a week bring to whoever invited them, or to this one alone. Being registered is worth nothing. The
-- answer must not depend on anybody's phone number: an inviter could try one after the other.
create function app.referred(p_week date, p_inviter uuid default null) returns table (
  inviter uuid, invitee uuid, invited_at timestamptz, active boolean, tokens int
)
language plpgsql stable security definer set search_path = public, app, pg_temp as $$
declare
  first timestamptz := p_week::timestamp at time zone 'Africa/Lagos';
  past timestamptz := (p_week + 7)::timestamp at time zone 'Africa/Lagos';
begin
  return query
    select inviter_id, invitee_id, created_at, is_active, case when is_active then coalesce(earned.tokens, 0) else 0 end
    from (
      select r.*, app.is_complete(invitee_id) and not app.is_suspended(invitee_id)
        and (
          exists (
            select from threads t
            where t.author_id = invitee_id and t.created_at >= first and t.created_at < past
              and t.status = 'visible' and t.category = 'discussion')
          or exists (
            select from replies c join threads t on t.id = c.thread_id
            where c.author_id = invitee_id and c.created_at >= first and c.created_at < past
              and c.status = 'visible' and t.author_id <> invitee_id)
        ) as is_active
      from referrals r
      where r.created_at >= first and r.created_at < past and (p_inviter is null or inviter_id = p_inviter)
    ) invited
    left join week_tokens earned on earned.member_id = invitee_id and earned.week = p_week;
end $$;
create index on public.members (phone);

-- Several accounts with one phone number are one neighbour: the first that had it.
create function app.has_own_number(p_member uuid) returns boolean
language sql stable security definer set search_path = public, pg_temp as $$
  select not exists (
    select from members mine join members other on other.phone = mine.phone
    where mine.user_id = p_member and (other.phone_since, other.user_id) < (mine.phone_since, mine.user_id))
$$;

-- The inviters of a week, the best first: ties go to more active invitees, then to the earliest invitation. Only the
-- result of the week asks for phone numbers.
create function app.referral_ranking(p_week date, p_is_result boolean default false)
returns table (member uuid, tokens int, active int)
language sql stable security definer set search_path = public, app, pg_temp as $$
  select inviter, sum(tokens)::int, count(*)::int from app.referred(p_week)
  where active and (not p_is_result or app.has_own_number(invitee))
  group by inviter order by sum(tokens) desc, count(*) desc, min(invited_at), inviter
$$;

create function app.count_week(p_week date) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  -- Who comes while somebody counts goes on with what is there.
  if not pg_try_advisory_xact_lock(hashtext('app.count_week')) then
    return;
  end if;
  delete from week_tokens where week <= p_week;
  insert into week_tokens (week, member_id, tokens)
  select p_week, member, points from app.points(p_week, p_week + 6) join auth.users on id = member;
  delete from week_boards where week <= p_week;
  insert into week_boards (week, top_tokens, leaders) values (
    p_week,
    (
      select coalesce(jsonb_agg(jsonb_build_object('name', display_name, 'tokens', tokens) order by tokens desc, display_name), '[]')
      from (
        select display_name, tokens from week_tokens join profiles on id = member_id
        where week = p_week and not app.is_suspended(member_id) order by tokens desc, display_name limit 10
      ) best
    ),
    (
      select coalesce(jsonb_agg(jsonb_build_object('name', app.display_name(member), 'tokens', tokens, 'active', active)), '[]')
      from (select * from app.referral_ranking(p_week) limit 10) best
    )
  );
end $$;

create function public.tav_referral_dashboard() returns jsonb
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  me uuid := auth.uid();
  this_week date := app.week_of(app.lagos_day());
  my_code text := (select code from referral_codes where member_id = me);
  board week_boards;
  invited jsonb;
begin
  if my_code is null then
    insert into referral_codes (member_id) values (me) on conflict do nothing;
    select code into my_code from referral_codes where member_id = me;
  end if;
  if not exists (select from week_boards where week = this_week and counted_at > now() - interval '1 minute') then
    perform app.count_week(this_week);
  end if;
  select * into board from week_boards where week = this_week;
  select coalesce(jsonb_agg(jsonb_build_object(
    'name', app.display_name(invitee), 'tokens', tokens, 'active', active) order by invited_at desc), '[]')
  into invited from app.referred(this_week, me);

  return jsonb_build_object(
    'needs_profile', not app.is_complete(me),
    'week', this_week,
    'code', my_code,
    'tokens', coalesce((select tokens from week_tokens where week = this_week and member_id = me), 0),
    'referral', (
      select jsonb_build_object(
        'tokens', coalesce(sum((one ->> 'tokens')::int), 0), 'active', count(*) filter (where (one ->> 'active')::boolean))
      from jsonb_array_elements(invited) one
    ),
    'invites', invited,
    'top_tokens', coalesce(board.top_tokens, '[]'),
    'leaders', coalesce(board.leaders, '[]'),
    'results', (
      select coalesce(jsonb_agg(jsonb_build_object(
        'week_start', week_start, 'winner_name', case when winner_id is null then '' else app.display_name(winner_id) end,
        'tokens', tokens, 'status', status) order by week_start desc), '[]')
      from (select * from referral_weeks order by week_start desc limit 12) latest
    ),
    'can_review', app.is_site_admin()
  );
end $$;


-- Results ---------------------------------------------------------------------------------------------------

-- Every night at midnight in Nigeria: each whole week gets its result once, also when nights were missed.
create function app.job_referral_week(p_now timestamptz default now()) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  last_week date := app.week_of(app.lagos_day(p_now)) - 7;
  first_week date := least(
    last_week, (select min(week_start) from referral_weeks),
    (select app.week_of(app.lagos_day(min(created_at))) from referrals));
  open_week date;
  best record;
begin
  for open_week in
    select week::date from generate_series(first_week, last_week, interval '7 days') week
    where not exists (select from referral_weeks where week_start = week::date) order by week
  loop
    -- Waits for whoever counts: this time the numbers must be the last ones.
    perform pg_advisory_xact_lock(hashtext('app.count_week'));
    perform app.count_week(open_week);
    select * into best from app.referral_ranking(open_week, true) where app.may_win(member) limit 1;
    insert into referral_weeks (week_start, winner_id, tokens, status) values (
      open_week, best.member, coalesce(best.tokens, 0), case when best.member is null then 'unclaimed' else 'review' end)
    on conflict do nothing;
  end loop;
end $$;

create function public.tav_referral_review(p_week date, p_action text, p_note text) returns void
language plpgsql security definer set search_path = public, app, pg_temp as $$
declare
  result referral_weeks;
  prize payouts;
begin
  if not app.is_site_admin() then
    raise exception 'Only admins review the results, with two-step login on.';
  end if;
  if char_length(trim(p_note)) between 8 and 600 is not true then
    raise exception 'Add a short review or payment note first.';
  end if;
  -- In the order of whoever pays the prize elsewhere.
  perform from payouts where week = p_week for update;
  select * into result from referral_weeks where week_start = p_week for update;
  if (result.status, p_action) in (('review', 'approve'), ('review', 'cancel'), ('approved', 'paid')) is not true then
    raise exception 'This result was reviewed already.';
  end if;
  update referral_weeks set note = trim(p_note),
    status = case p_action when 'approve' then 'approved' when 'cancel' then 'rejected' else 'paid' end
  where week_start = p_week;

  -- The winner says under "My prizes" where to send it, as the winners of a month do.
  if p_action = 'approve' and result.winner_id is not null then
    insert into payouts (week, amount, user_id, score) values (p_week, 20000, result.winner_id, result.tokens)
    returning * into prize;
    insert into member_notices (user_id, title, body) values (
      result.winner_id, '🎉 You won the weekly Referral Challenge!',
      'Your prize for ' || app.won_in(prize) || ': ₦20,000. Open “My prizes” to tell us privately where to send it.');
  end if;
  if p_action = 'paid' then
    perform public.mark_prize_paid(id) from payouts where week = p_week and status = 'pending';
  else
    perform app.log_action(
      case p_action when 'approve' then 'approved the referral prize of' else 'rejected the referral result of' end,
      result.winner_id, 'Week of ' || to_char(p_week, 'FMDD Mon YYYY'));
  end if;
end $$;

-- Admins may also decide where they read the bank details.
create function app.follow_prize() returns trigger
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  update referral_weeks set status = case new.status when 'paid' then 'paid' else 'rejected' end
  where week_start = new.week and status = 'approved';
  return null;
end $$;
create trigger follow_prize after update of status on app.payouts
  for each row when (new.week is not null and new.status <> 'pending') execute function app.follow_prize();

grant execute on function public.tav_referral_claim, public.tav_referral_dashboard, public.tav_referral_review
to authenticated;
