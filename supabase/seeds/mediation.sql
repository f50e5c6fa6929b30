-- Two quarrels of the demo town: Bisi has a plan to read, and two others have asked for a neutral helper.

insert into app.ground_rooms (
  id, kind, created_at, person_a, person_b, confirmed, side_a, side_b, review_a, review_b, ask_a, ask_b, plan, plan_version,
  accept_b
) values
  ('95000000-0000-4000-8000-000000000101', 'borrowed', now() - interval '3 days', demo.member(1), demo.member(14), true,
   '{"account": "I lent Gbenga my big cooking pot for the naming ceremony. It came back three weeks later with a dent and without its lid.",
     "points": ["The pot was lent for one weekend", "The lid is missing", ""], "wanted": "A lid that fits, and a word of regret."}',
   '{"account": "We cooked for two hundred people. The pot was dented before, and the lid went home with one of the guests.",
     "points": ["The pot already had a dent", "The lid went with a guest", ""], "wanted": "To stay friends, and to borrow the pot again."}',
   '{"0": "unsure", "1": "agree"}', '{"0": "agree", "1": "agree"}', false, false,
   'Gbenga asks the guests for the lid until Sunday. If it is not found he buys one in Ferun market.', 1, true),
  ('95000000-0000-4000-8000-000000000102', 'neighbours', now() - interval '6 days', demo.member(20), demo.member(27), true,
   '{"account": "His goats come through the fence every morning and eat what I have planted.",
     "points": ["The goats were in my garden", "The fence has a hole", ""], "wanted": "A fence that holds."}',
   '{"account": "The fence is his, and he knows that it has been broken since the rains.",
     "points": ["The fence belongs to Musa", "", ""], "wanted": "That we share the cost."}',
   '{"0": "agree"}', '{"0": "different", "1": "agree"}', true, true, '', 0, false);
