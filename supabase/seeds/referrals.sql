-- A neighbour who was brought along.

insert into app.referral_codes (member_id) values (demo.member(1));
insert into app.referrals (invitee_id, inviter_id, created_at) values (demo.member(30), demo.member(1), now());
