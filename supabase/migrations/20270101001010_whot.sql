-- Whot among members. The database shuffles, deals and judges every turn; a member sees the table and the own
-- hand, never the market or another hand.
--
-- The round lies in the room's `state` as the page keeps its own rounds: `stock` and `discard` with the card to
-- take last, `hands` and `called` by seat, `shape`, `turn`, `pending`, `stalls`, `cfg`, `message`. The rules have
-- the names that they have in src/games/whot/rules.ts, and one table of cases holds both to the same game.

create function app.whot_deck() returns jsonb
language sql immutable as $$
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
language sql immutable as $$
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
    'called', (select jsonb_agg(false) from generate_series(1, seats)),
    'winner', null
  );
end $$;

-- The next seat whose member is still there.
create function app.whot_seat_after(round jsonb, who int) returns int
language sql immutable as $$
  select place::int - 1
  from jsonb_array_elements(round -> 'players') with ordinality as seated (player, place)
  where (player -> 'active')::boolean
  order by place - 1 <= who, place limit 1
$$;

create function app.whot_active(round jsonb) returns int
language sql immutable as $$
  select count(*)::int from jsonb_array_elements(round -> 'players') player where (player -> 'active')::boolean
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
language plpgsql immutable as $$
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
      where (player -> 'active')::boolean
    ) scores
  ) ranked
  where weight = least;
  return round || jsonb_build_object(
    'phase', 'finished',
    'winner', case when cardinality(best) = 1 then to_jsonb(best[1]) else '"tie"' end,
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
    || jsonb_build_object('turn', app.whot_seat_after(round, who), 'pending', null);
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
    round := round || jsonb_build_object('turn', app.whot_seat_after(round, next));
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
    round := app.whot_draw(round, next, pick) || jsonb_build_object('turn', app.whot_seat_after(round, next));
    told := format('%s picks %s and misses a turn.', next_name, app.whot_held(round, next) - held);
  elsif n = 14 then
    for seat in 0..jsonb_array_length(round -> 'players') - 1 loop
      if seat <> who and (round -> 'players' -> seat -> 'active')::boolean then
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

create function app.whot_play_card(round jsonb, who int, card_id int, call text) returns jsonb
language plpgsql as $$
declare
  name text := round -> 'players' -> who ->> 'name';
  hand jsonb := round -> 'hands' -> who;
  card jsonb := jsonb_path_query_first(hand, '$[*] ? (@.id == $id)', jsonb_build_object('id', card_id));
  wild boolean := card ->> 'shape' = 'Whot';
  held int;
begin
  if app.whot_cannot_finish_on(round, who, card) then
    return jsonb_build_object('error',
      format('You can''t finish on a %s at this table. Draw from the market instead.', card ->> 'n'));
  end if;
  if card is null or not app.whot_can_play(round, card) then
    return jsonb_build_object('error', coalesce(
      'Defend with a ' || (round -> 'pending' ->> 'n') || ', or tap Pick.', 'Match the active shape or number.'));
  end if;
  if wild and coalesce(call, '') <> all ('{Circle,Triangle,Cross,Square,Star}') then
    return jsonb_build_object('error', 'Choose a shape for your Whot card.');
  end if;

  hand := jsonb_path_query_array(hand, '$[*] ? (@.id != $id)', jsonb_build_object('id', card_id));
  round := jsonb_set(round, array['hands', who::text], hand) || jsonb_build_object(
    'discard', (round -> 'discard') || card,
    'shape', case when wild then call else card ->> 'shape' end,
    'stalls', 0,
    'pending', null,
    'turn', app.whot_seat_after(round, who),
    'message', format('%s played %s %s%s.', name, card ->> 'shape', card ->> 'n',
      case when wild then ' · called ' || call end));
  if hand = '[]' then
    return round || jsonb_build_object(
      'phase', 'finished', 'winner', who, 'message', name || ' wins this round.');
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

-- One action of a seat: the round as it then stands, or `error` with the sentence for the member.
create function app.whot_action(round jsonb, who int, type text, card_id int, call text) returns jsonb
language plpgsql as $$
begin
  if round ->> 'phase' <> 'playing' or (round ->> 'turn')::int <> who then
    return jsonb_build_object('error', 'Wait for your turn.');
  elsif type = 'play' then
    return app.whot_play_card(round, who, card_id, call);
  elsif type = 'draw' then
    return app.whot_draw_and_pass(round, who);
  elsif app.whot_held(round, who) > 2 then
    return jsonb_build_object('error', 'Call Last card when you have two cards left, just before you play.');
  end if;
  return jsonb_set(round, array['called', who::text], 'true')
    || jsonb_build_object('message', format('%s calls “Last card!”', round -> 'players' -> who ->> 'name'));
end $$;
