-- What members have put on the Community Voice board.

insert into threads (author_id, created_at, last_activity_at, title, body)
select demo.member(who), now() - age * interval '1 day', now() - age * interval '1 day', title, body
from (values
  (22, 16, '[Community Voice] Need: A second tap at Kuve market',
   E'Area: Kuve\nTopic: Water\n\nOne tap serves forty stalls. By noon the queue is longer than the market.\n\n'
   'Suggested next step: The plumbers’ union has offered the work if the pipes are there.'),
  (12, 18, '[Community Voice] Youth: Saturday computer lessons in the town hall',
   E'Area: Soriba/Meleku\nTopic: Digital skills\n\nFive laptops, ten pupils, two hours. They type already; now they want to build something.\n\n'
   'Suggested next step: We need a room with a socket that works.'),
  (7, 20, '[Community Voice] Need: Light on the road to the clinic',
   E'Area: Senka\nTopic: Health\n\nMothers come at night, and the last bend is dark. Two lamps would do.\n\n'
   'Suggested next step: A list of the families on that road who would share the cost. I have begun one: eleven names so far, and '
   'the mechanic lends his ladder.'),
  (2, 24, '[Community Voice] Notice: When to register for the university entrance exam',
   E'Area: Other Arkelo area\nTopic: Schools & learning\n\nWho this is for: Pupils of the last year\n\n'
   'Registration is only open for some weeks. Whoever has no computer may use the one in the town hall.\n\n'
   'Source: https://www.jamb.gov.ng/\n'
   'Member-shared information. Check the original source for dates, eligibility and instructions.')
) board (who, age, title, body);
