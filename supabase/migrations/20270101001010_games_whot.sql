-- Whot among members, in the rooms of 1000_games. The database shuffles, deals and judges every turn; a member sees
-- the table and the own hand, never the market or another hand.
--
-- Beside the fields of every game a record holds the round as the page keeps its own: `stock` and `discard` with the
-- card to take last, `hands` and `called` by seat, `shape`, `turn`, `pending`, `stalls`, `cfg`, `message`.


-- The rules -------------------------------------------------------------------------------------------------

-- The same rules, under the same names, stand in src/games/whot/rules.ts. One table of cases holds both to them.

create function app.whot_deck() returns jsonb
language sql stable as $$
  select jsonb_agg(jsonb_build_object('id', id - 1, 'shape', shape, 'n', n) order by id)
  from (
    select row_number() over (order by suit, place) as id, shape, n
    from (values
      (1, 'Circle', '{1,2,3,4,5,7,8,10,11,12,13,14}'::int[]),
      (2, 'Triangle', '{1,2,3,4,5,7,8,10,11,12,13,14}'),
      (3, 'Cross', '{1,2,3,5,7,10,11,13,14}'),
      (4, 'Square', '{1,2,3,5,7,10,11,13,14}'),
      (5, 'Star', '{1,2,3,4,5,7,8}'),
      (6, 'Whot', '{20,20,20,20,20}')
    ) printed (suit, shape, numbers), unnest(numbers) with ordinality as number (n, place)
  ) cards
$$;

-- Nobody can foresee the order: the dice of gen_random_uuid() are the server's strong ones.
create function app.whot_shuffle(cards jsonb) returns jsonb
language sql volatile as $$
  select coalesce(jsonb_agg(card order by gen_random_uuid()), '[]') from jsonb_array_elements(cards) card
$$;

create function app.whot_clean_cfg(given jsonb) returns jsonb
language sql stable as $$
  select jsonb_build_object(
    'mode', case when given ->> 'mode' = 'tournament' then 'tournament' else 'quick' end,
    'win', (
      select jsonb_object_agg(n, given -> 'win' -> n is distinct from 'false')
      from unnest('{1,2,5,8,14}'::text[]) n),
    'defend', (
      select jsonb_object_agg(n, given -> 'defend' -> n is distinct from 'false')
      from unnest('{2,5}'::text[]) n)
  )
$$;

-- Five cards for each seat; the first plain card left opens the pile, and the host begins.
create function app.whot_deal(seats int) returns jsonb
language plpgsql as $$
declare
  stock jsonb := app.whot_shuffle(app.whot_deck());
  hands jsonb := '[]';
  opening int;
begin
  for seat in 1..seats loop
    hands := hands || jsonb_build_array(jsonb_path_query_array(stock, '$[0 to 4]'));
    stock := jsonb_path_query_array(stock, '$[5 to last]');
  end loop;
  select place - 1 into opening
  from jsonb_array_elements(stock) with ordinality as lying (card, place)
  where (card ->> 'n')::int <> all ('{1,2,5,8,14,20}')
  order by place limit 1;
  return jsonb_build_object(
    'stock', stock - opening,
    'hands', hands,
    'discard', jsonb_build_array(stock -> opening),
    'shape', stock -> opening ->> 'shape',
    'turn', 0,
    'pending', null,
    'stalls', 0,
    'called', (select jsonb_agg(false) from generate_series(1, seats))
  );
end $$;

create function app.whot_active(round jsonb) returns int
language sql immutable as $$
  select count(*)::int from jsonb_array_elements(round -> 'players') player where (player ->> 'active')::boolean
$$;

create function app.whot_held(round jsonb, who int) returns int
language sql immutable as $$ select jsonb_array_length(round -> 'hands' -> who) $$;

-- Moves up to so many cards from the market into a hand. The played cards become the new market when it is empty.
create function app.whot_draw(round jsonb, who int, wanted int) returns jsonb
language plpgsql as $$
begin
  for i in 1..wanted loop
    if round -> 'stock' = '[]' then
      round := round || jsonb_build_object(
        'stock', app.whot_shuffle((round -> 'discard') - -1),
        'discard', jsonb_build_array(round -> 'discard' -> -1));
    end if;
    exit when round -> 'stock' = '[]';
    round := jsonb_set(round, array['hands', who::text], (round -> 'hands' -> who) || (round -> 'stock' -> -1));
    round := jsonb_set(round, array['called', who::text], 'false');
    round := jsonb_set(round, '{stock}', (round -> 'stock') - -1);
  end loop;
  return round;
end $$;

-- The house rules may forbid a special as the last card; a Whot always may end the round.
create function app.whot_cannot_finish_on(round jsonb, who int, card jsonb) returns boolean
language sql immutable as $$
  select app.whot_held(round, who) = 1 and coalesce(round -> 'cfg' -> 'win' -> (card ->> 'n') = 'false', false)
$$;

create function app.whot_can_play(round jsonb, card jsonb) returns boolean
language sql immutable as $$
  select case
    when round -> 'pending' <> 'null' then card -> 'n' = round -> 'pending' -> 'n'
    else card ->> 'shape' = 'Whot'
      or card -> 'shape' = round -> 'shape'
      or (card -> 'n' = round -> 'discard' -> -1 -> 'n')
  end
$$;

-- Nobody can draw any more: the lightest hand takes the round. Stars count double.
create function app.whot_finish_by_score(round jsonb) returns jsonb
language plpgsql stable as $$
declare
  best int[];
begin
  select array_agg(seat order by seat) into best
  from (
    select seat, weight, min(weight) over () as least
    from (
      select place::int - 1 as seat, (
        select coalesce(sum((card ->> 'n')::int * case when card ->> 'shape' = 'Star' then 2 else 1 end), 0)
        from jsonb_array_elements(round -> 'hands' -> (place::int - 1)) card) as weight
      from jsonb_array_elements(round -> 'players') with ordinality as seated (player, place)
      where (player ->> 'active')::boolean
    ) scores
  ) ranked
  where weight = least;
  return round || jsonb_build_object(
    'phase', 'finished',
    'winner', case when cardinality(best) = 1 then round -> 'players' -> best[1] -> 'uid' else '"tie"' end,
    'message', 'Market exhausted. Lowest hand score wins: '
      || case when cardinality(best) = 1 then round -> 'players' -> best[1] ->> 'name' else 'a shared finish' end
      || '.');
end $$;

create function app.whot_draw_and_pass(round jsonb, who int) returns jsonb
language plpgsql as $$
declare
  name text := round -> 'players' -> who ->> 'name';
  pick int := coalesce((round -> 'pending' ->> 'total')::int, 0);
  held int := app.whot_held(round, who);
  got int;
begin
  round := app.whot_draw(round, who, greatest(pick, 1))
    || jsonb_build_object('turn', app.next_game_seat(round, who), 'pending', null);
  got := app.whot_held(round, who) - held;
  if pick > 0 then
    return round || jsonb_build_object('stalls', 0, 'message',
      format('%s picks %s%s.', name, got, case when got < pick then ' (the market ran out)' end));
  end if;
  if got > 0 then
    return round || jsonb_build_object('stalls', 0, 'message', name || ' draws one card.');
  end if;
  round := round || jsonb_build_object(
    'stalls', (round ->> 'stalls')::int + 1, 'message', name || ' draws no card — market empty.');
  if (round ->> 'stalls')::int >= app.whot_active(round) then
    return app.whot_finish_by_score(round);
  end if;
  return round;
end $$;

-- What a special does to the others. The turn stands at the next seat already.
create function app.whot_effect(round jsonb, who int, n int) returns jsonb
language plpgsql as $$
declare
  name text := round -> 'players' -> who ->> 'name';
  next int := (round ->> 'turn')::int;
  next_name text := round -> 'players' -> next ->> 'name';
  crowd boolean := app.whot_active(round) > 2;
  tournament boolean := crowd and round -> 'cfg' ->> 'mode' = 'tournament';
  pick int := case n when 2 then 2 when 5 then 3 end;
  held int := app.whot_held(round, next);
  told text;
begin
  if n = 1 and tournament then
    round := round || jsonb_build_object('turn', app.next_game_seat(round, next));
    told := format('Hold on — %s is skipped.', next_name);
  elsif n = 1 then
    round := round || jsonb_build_object('turn', who);
    told := 'Hold on — plays again.';
  elsif n = 8 then
    round := round || jsonb_build_object('turn', who);
    told := 'Suspension — '
      || case when tournament then 'everyone else misses a turn; ' else '' end || 'plays again.';
  elsif n in (2, 5) and (round -> 'cfg' -> 'defend' -> n::text)::boolean then
    round := round || jsonb_build_object('pending', jsonb_build_object('n', n, 'total', pick));
    told := format('%s must defend with a %s or pick %s.', next_name, n, pick);
  elsif n in (2, 5) then
    round := app.whot_draw(round, next, pick) || jsonb_build_object('turn', app.next_game_seat(round, next));
    told := format('%s picks %s and misses a turn.', next_name, app.whot_held(round, next) - held);
  elsif n = 14 then
    for seat in 0..jsonb_array_length(round -> 'players') - 1 loop
      if seat <> who and (round -> 'players' -> seat ->> 'active')::boolean then
        round := app.whot_draw(round, seat, 1);
      end if;
    end loop;
    round := round || jsonb_build_object('turn', who);
    told := format('General market: %s picks one. %s plays again.',
      case when crowd then 'everyone else' else next_name end, name);
  else
    return round;
  end if;
  return round || jsonb_build_object('message', concat(round ->> 'message', ' ', told));
end $$;

create function app.whot_play_card(round jsonb, who int, card_id jsonb, call text) returns jsonb
language plpgsql as $$
declare
  name text := round -> 'players' -> who ->> 'name';
  hand jsonb := round -> 'hands' -> who;
  -- Strict: otherwise a list of ids would match its card here and keep it in the hand below.
  card jsonb := jsonb_path_query_first(hand, 'strict $[*] ? (@.id == $id)', jsonb_build_object('id', card_id));
  wild boolean := card ->> 'shape' = 'Whot';
  held int;
begin
  if app.whot_cannot_finish_on(round, who, card) then
    raise exception 'You can''t finish on a % at this table. Draw from the market instead.', card -> 'n';
  end if;
  if card is null or not app.whot_can_play(round, card) then
    raise exception '%', coalesce(
      'Defend with a ' || (round -> 'pending' ->> 'n') || ', or tap Pick.', 'Match the active shape or number.');
  end if;
  if wild and coalesce(call, '') <> all ('{Circle,Triangle,Cross,Square,Star}') then
    raise exception 'Choose a shape for your Whot card.';
  end if;

  hand := jsonb_path_query_array(hand, 'strict $[*] ? (@.id != $id)', jsonb_build_object('id', card_id));
  round := jsonb_set(round, array['hands', who::text], hand) || jsonb_build_object(
    'discard', (round -> 'discard') || card,
    'shape', case when wild then call else card ->> 'shape' end,
    'stalls', 0,
    'pending', null,
    'turn', app.next_game_seat(round, who),
    'message', format('%s played %s %s%s.', name, card ->> 'shape', card ->> 'n',
      case when wild then ' · called ' || call end));
  if hand = '[]' then
    return round || jsonb_build_object(
      'phase', 'finished', 'winner', round -> 'players' -> who -> 'uid', 'message', name || ' wins this round.');
  end if;

  round := app.whot_effect(round, who, (card ->> 'n')::int);
  held := app.whot_held(round, who);
  if held = 1 and (round -> 'called' -> who)::boolean then
    return round || jsonb_build_object('message', concat(round ->> 'message', ' Last card!'));
  elsif held = 1 then
    round := app.whot_draw(round, who, 2);
    return round || jsonb_build_object('message', format('%s %s forgot to call Last card and picks %s.',
      round ->> 'message', name, app.whot_held(round, who) - held));
  end if;
  return round;
end $$;

-- One action of a seat: the round as it then stands.
create function app.whot_action(round jsonb, who int, type text, card_id jsonb, call text) returns jsonb
language plpgsql as $$
begin
  if round ->> 'phase' <> 'playing' or (round ->> 'turn')::int <> who then
    raise exception 'Wait for your turn.';
  end if;
  if type = 'play' then
    return app.whot_play_card(round, who, card_id, call);
  end if;
  if type = 'draw' then
    return app.whot_draw_and_pass(round, who);
  end if;
  if app.whot_held(round, who) > 2 then
    raise exception 'Call Last card when you have two cards left, just before you play.';
  end if;
  return jsonb_set(round, array['called', who::text], 'true')
    || jsonb_build_object('message', format('%s calls “Last card!”', round -> 'players' -> who ->> 'name'));
end $$;


-- The rooms -------------------------------------------------------------------------------------------------

-- What one member may see: the table, the own hand, and of the others only how many cards they hold.
create function app.whot_view(p_room app.game_rooms, p_seat int) returns jsonb
language sql stable as $$
  select jsonb_build_object(
    'code', game -> 'code', 'public', p_room.is_public, 'phase', game -> 'phase', 'host', game -> 'host',
    'version', game -> 'version', 'message', game -> 'message', 'winner', game -> 'winner', 'cfg', game -> 'cfg',
    'seat', p_seat, 'turn', game -> 'turn', 'shape', game -> 'shape', 'pending', game -> 'pending',
    'players', (
      select coalesce(jsonb_agg(
        player || jsonb_build_object('cards', coalesce(jsonb_array_length(game -> 'hands' -> (place::int - 1)), 0))
        order by place), '[]')
      from jsonb_array_elements(game -> 'players') with ordinality as seated (player, place)),
    'called', (
      select coalesce(jsonb_agg(place - 1 order by place), '[]')
      from jsonb_array_elements(game -> 'called') with ordinality as calls (called, place) where called = 'true'),
    'hand', coalesce(game -> 'hands' -> p_seat, '[]'),
    'top', game -> 'discard' -> -1,
    'stockCount', jsonb_array_length(game -> 'stock'))
  from (select p_room.state) as of_room (game)
$$;

-- A table at which nothing is dealt yet.
create function app.whot_table(p_players jsonb, p_cfg jsonb, p_message text) returns jsonb
language sql stable as $$
  select jsonb_build_object(
    'players', p_players, 'cfg', app.whot_clean_cfg(p_cfg), 'message', p_message, 'turn', 0, 'shape', null,
    'pending', null, 'stalls', 0, 'stock', '[]'::jsonb, 'discard', '[]'::jsonb, 'hands', '[]'::jsonb,
    'called', '[]'::jsonb)
$$;

create function app.whot_player() returns jsonb
language sql stable as $$
  select jsonb_build_object('uid', auth.uid(), 'name', app.display_name(auth.uid()), 'active', true)
$$;

-- Opens a table for the caller and gives its code.
create function app.whot_open(p_cfg jsonb, p_public boolean) returns text
language plpgsql as $$
declare
  host jsonb := app.whot_player();
begin
  return app.open_game('whot', app.whot_table(
    jsonb_build_array(host), p_cfg, (host ->> 'name') || ' opened the table.'), p_public) ->> 'code';
end $$;

create function app.whot_join(p_room app.game_rooms) returns jsonb
language plpgsql as $$
declare
  player jsonb := app.whot_player();
begin
  perform app.check_free_seat(p_room);
  return app.keep_game(p_room.code, p_room.state || jsonb_build_object(
    'players', (p_room.state -> 'players') || player, 'message', (player ->> 'name') || ' joined the table.'));
end $$;

-- The code of a public table for the caller: the one they wait at already, else the oldest with a free seat, else
-- a new one. Tables that nobody looks at any more are passed over, so that nobody is dealt in with people long gone.
create function app.whot_public_table() returns text
language plpgsql as $$
declare
  me uuid := auth.uid();
  room app.game_rooms;
begin
  -- Two members who come at the same moment must meet at one table.
  perform pg_advisory_xact_lock(hashtext('whot public table'));
  select * into room from app.game_rooms r
  where r.game = 'whot' and r.is_public and r.phase = 'waiting' and r.opened_at > now() - interval '24 hours'
    and (app.game_seat(r.state, me) is not null
      or (r.seen_at > now() - interval '1 minute' and jsonb_array_length(r.state -> 'players') < 4))
  order by app.game_seat(r.state, me) is null, r.opened_at
  limit 1
  for update;
  if room.code is null then
    return app.whot_open(null, p_public => true);
  end if;
  if app.game_seat(room.state, me) is null then
    perform app.whot_join(room);
  end if;
  return room.code;
end $$;

-- The cards of a member who leaves go under the pile, and a pick that waited for them lapses.
create function app.whot_leave(p_room app.game_rooms, p_seat int) returns void
language plpgsql as $$
declare
  name text := p_room.state -> 'players' -> p_seat ->> 'name';
  game jsonb := app.game_without(p_room.state, p_seat) || jsonb_build_object('message', name || ' left the table.');
  had_turn boolean := (p_room.state ->> 'turn')::int = p_seat;
begin
  if game is null then
    delete from app.game_rooms where code = p_room.code;
    return;
  end if;
  if p_room.phase = 'playing' then
    game := jsonb_set(jsonb_set(game, array['hands', p_seat::text], '[]'), array['called', p_seat::text], 'false')
      || jsonb_build_object('discard', (game -> 'hands' -> p_seat) || (game -> 'discard'), 'stalls', 0);
    if game ->> 'phase' = 'finished' then
      game := game || jsonb_build_object('pending', null, 'message', format('%s %s wins this round.',
        game ->> 'message', game -> 'players' -> app.game_seat(game, (game ->> 'winner')::uuid) ->> 'name'));
    elsif had_turn then
      game := game || jsonb_build_object('turn', app.next_game_seat(game, p_seat), 'pending', null);
    end if;
  end if;
  perform app.keep_game(p_room.code, game, p_acted => had_turn);
end $$;

create function app.whot_request(p_action text, p_code text, p_data jsonb) returns jsonb
language plpgsql as $$
declare
  me uuid := auth.uid();
  sent jsonb := case when jsonb_typeof(p_data) = 'object' then p_data else '{}' end;
  wanted text := p_code;
  room app.game_rooms;
  game jsonb;
  seat int;
begin
  if me is null or not app.is_complete(me) then
    raise exception 'Sign in and complete registration to play online.';
  end if;
  if p_action = 'create' then
    wanted := app.whot_open(sent -> 'cfg', p_public => false);
  elsif p_action = 'public' then
    wanted := app.whot_public_table();
  end if;

  room := app.find_game('whot', wanted, p_lock => p_action is distinct from 'state');
  game := room.state;
  seat := app.game_seat(game, me);
  if p_action = 'resign' then
    if seat is null or not (game -> 'players' -> seat ->> 'active')::boolean then
      -- There is nothing left to leave. A closed table says so; a refusal would hold the member in a room that is gone.
      room.state := app.whot_table('[]', null, '') || jsonb_build_object(
        'code', upper(trim(coalesce(p_code, ''))), 'host', null, 'phase', 'finished', 'version', 0, 'winner', null);
      room.is_public := false;
      return app.whot_view(room, null);
    end if;
    if room.phase <> 'finished' then
      perform app.whot_leave(room, seat);
    end if;
    return '{"notice": "You left the room."}';
  end if;
  if p_action = 'join' and seat is null then
    room.state := app.whot_join(room);
    return app.whot_view(room, app.game_seat(room.state, me));
  end if;

  seat := app.my_game_seat(room);
  case p_action
    when 'create', 'public', 'join' then
      return app.whot_view(room, seat);
    when 'state' then
      if room.is_public and room.phase = 'waiting' and room.seen_at < now() - interval '30 seconds' then
        update app.game_rooms set seen_at = now() where code = room.code;
      end if;
      return app.whot_view(room, seat);
    when 'invite' then
      return app.invite_to_game(room, sent ->> 'email', 'Arkelo Whot', format(
        'Sign in, choose Arkelo Whot, and enter room code %s. Up to four members can play. '
        'The room expires in 24 hours. This is a game code, not a sign-in code.', room.code));
    when 'start' then
      perform app.check_start(room);
      game := game || app.whot_deal(jsonb_array_length(game -> 'players')) || jsonb_build_object(
        'phase', 'playing', 'message', format('The cards are dealt. %s begins.', game #>> '{players,0,name}'));
    when 'play', 'draw', 'lastcard', 'skip' then
      -- A request that was sent twice, or before the latest news arrived, must not act on what it never saw.
      if sent -> 'version' is distinct from to_jsonb(room.version) then
        return app.whot_view(room, seat);
      end if;
      if p_action = 'skip' then
        perform app.check_skip(room, seat);
        game := app.whot_draw_and_pass(game, (game ->> 'turn')::int);
        game := game || jsonb_build_object('message', 'Turn skipped after two minutes. ' || (game ->> 'message'));
      else
        game := app.whot_action(game, seat, p_action, sent -> 'card', sent ->> 'shape');
      end if;
    else
      raise exception 'This game does not know that action.';
  end case;
  -- A call leaves the turn where it is: called again and again it must not hold up the table.
  room.state := app.keep_game(room.code, game, p_acted => p_action <> 'lastcard');
  return app.whot_view(room, seat);
end $$;

create function public.tavro_whot(p_action text, p_code text, p_data jsonb) returns jsonb
language plpgsql security definer set search_path = public, app, pg_temp as $$
begin
  return app.whot_request(p_action, p_code, p_data);
exception when raise_exception then
  return jsonb_build_object('error', sqlerrm);
end $$;
revoke all on function public.tavro_whot from public, anon, authenticated;
-- Visitors too: they are answered with the sentence that sends them to the sign-in.
grant execute on function public.tavro_whot to anon, authenticated;
