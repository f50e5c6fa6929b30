-- Bukola lets the demo town celebrate with her: it is her birthday. Halima's is on another day.

insert into birthday_preferences (user_id, birth_day, birth_month, enabled)
select id, extract(day from born), extract(month from born), true
from (
  values (21, app.lagos_day()), (7, app.lagos_day() + 40)
) sharing (number, born)
join profiles on id = demo.member(number);
