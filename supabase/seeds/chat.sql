-- What members of the demo town write to each other: private chats, and groups of their own.

create or replace function pg_temp.chat(p_number int) returns uuid language sql as $$
  select ('40000000-0000-4000-8000-' || lpad(p_number::text, 12, '0'))::uuid
$$;

create temporary table talks (number int, one int, other int, answered boolean);
insert into talks values
  (1, 11, 1, true), (2, 1, 5, true), (3, 14, 1, false), (4, 2, 1, true), (5, 3, 2, true), (6, 1, 16, false);

create temporary table circles (number int, owner int, name text, description text, colour text, joined int[], invited int[]);
insert into circles values
  (11, 4, 'Ferun cocoa farmers', 'Prices, seedlings and lifts to the union store', 'forest', '{1,20,23}', '{27}'),
  (12, 3, 'Homecoming committee', 'Who brings what to Arkelo Day', 'gold', '{2,7,13}', '{1}');

insert into app.chats (id, pair, last_at)
select pg_temp.chat(number),
  app.pair_of(demo.member(one), demo.member(other)), now() - interval '5 days'
from talks
union all
select pg_temp.chat(number), null, now() - interval '5 days' from circles;

insert into app.member_groups (id, name, description, colour, owner_id)
select pg_temp.chat(number), name, description, colour, demo.member(owner) from circles;

insert into app.chat_places (chat_id, member_id, status, since)
select pg_temp.chat(number), demo.member(person), status, now() - interval '5 days'
from (
  select number, one, 'joined' from talks
  union all select number, other, case when answered then 'joined' else 'invited' end from talks
  union all select number, owner, 'joined' from circles
  union all select number, unnest(joined), 'joined' from circles
  union all select number, unnest(invited), 'invited' from circles
) places (number, person, status);

insert into app.messages (chat_id, author_id, body, created_at, changed_at, reactions)
select pg_temp.chat(number), demo.member(author), body, at, at, case when liked is null then '{}' else jsonb_build_object(demo.member(liked), '❤️') end
from (values
  (1, 11, 1500, null, 'Good evening from Toronto! Did the parcel reach Soriba?'),
  (1, 1, 1490, 11, 'It came this morning. Mama is already wearing the wrapper.'),
  (1, 11, 1485, null, 'Ah, thank God! Please send me a picture of her.'),
  (1, 1, 190, null, 'I will, after church. Are you coming home for Arkelo Day? The children ask every evening.'),
  (1, 11, 35, null, 'We have the tickets!'),
  (2, 1, 900, null, 'Do you have palm oil left at the shop?'),
  (2, 5, 880, null, 'Two bottles. Shall I keep them for you?'),
  (2, 1, 879, 5, 'Please do. I pass by at four.'),
  (4, 2, 4000, null, 'Thank you for the report about the road. We have told the council.'),
  (4, 1, 3990, null, 'Well done. The lorry got through today.'),
  (5, 3, 600, null, 'Can you look at the two posts that wait for approval?'),
  (5, 2, 590, 3, 'Done.'),
  (11, 4, 2900, null, 'The union store pays ₦9,800 a kilo this week.'),
  (11, 20, 2870, 4, 'Better than last month. I have a place free in the van on Thursday.'),
  (11, 23, 2860, null, 'Keep it for me, I bring four bags.'),
  (11, 4, 50, null, 'New seedlings are at my gate. Take what you can plant before the rain.'),
  (12, 3, 700, null, 'The drummers are booked. Who asks the school for chairs?'),
  (12, 13, 640, 3, 'I do. And my sisters cook.')
) said (number, author, minutes, liked, body)
cross join lateral (select now() - make_interval(mins => minutes) as at) sent;

update app.chats set last_at = latest, changed_at = latest
from (select chat_id, max(created_at) as latest from app.messages group by chat_id) written where id = chat_id;

-- Everybody has read all but the newest, and each their own.
update app.chat_places place set seen_at = greatest(
  now() - interval '1 hour',
  (select max(created_at) from app.messages where chat_id = place.chat_id and author_id = place.member_id))
where status = 'joined';
