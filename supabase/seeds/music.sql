-- The music library of the demo town, played by `demo/songs.ts`. One artist waits for a moderator, and one report.

insert into tav_viveverove_artists (
  owner_id, artist_name, legal_name, role, genre, location, email, phone, biography, rights_confirmed, status, submitted_at
)
select user_id, artist, full_name, artists.role, genre, quarter || ', Arkelo', email, members.phone, biography, true, status,
  now() - days * interval '1 day'
from (values
  (8, 'Baba Josiah', 'Singer', 'Palm-wine guitar', 'approved', 60,
    'I learned these songs from my father, who learned them on the way to the farm.'),
  (16, 'Wale & the Hill Drums', 'Band / group', 'Talking drum', 'approved', 50,
    'Four drummers from Soriba. We have played at every New Yam Festival since 2015.'),
  (23, 'Mama Morenike', 'Singer', 'Highlife', 'approved', 40,
    'I sang with the town''s dance band in the eighties. The band is gone, the songs are not.'),
  (25, 'Zainab B.', 'Singer', 'Acoustic', 'approved', 30,
    'I write on the bus to school, and sing to whoever sits beside me.'),
  (31, 'P-Mola', 'Rapper', 'Afrobeats', 'pending', 1,
    'I rap in the language of the hill, so that it is heard on phones and not only in compounds.')
) as artists (number, artist, role, genre, status, days, biography)
join members on user_id = demo.member(number) join auth.users on id = user_id;

insert into tav_viveverove_tracks (
  id, title, artist, details, lyrics, kind, owner_id, media_path, plays, downloads, created_at
)
select demo.member(song), title, artist_name, details, lyrics, split_part(type, ' ', 1), owner_id,
  format('%s/%s/media.%s', owner_id, demo.member(song), split_part(type, ' ', 2)), plays, downloads, now() - days * interval '1 day'
from (values
  (1, 8, 'The Road to the Farm', 'audio mp3', 61, 12, 20,
    'My father''s guitar had three strings, so the song has three chords.',
    E'The road to the farm is long, my brother,\nand the sun is up before us.\nCarry the water, I carry the song:\nthe road is short in chorus.'),
  (2, 25, 'Rain on the Roof', 'audio mp3', 34, 6, 9, 'Written in the rainy season, when nobody could go home.',
    E'Rain on the roof, rain on the road,\nstay for one more song.\nThe river has taken the bridge again,\nit will not take long.'),
  (3, 16, 'Festival Morning', 'audio mp3', 88, 19, 14, 'Recorded in one go, on the morning of the New Yam Festival.', ''),
  (4, 23, 'Come Home in December', 'audio mp3', 47, 15, 4, 'For everybody in Leeds, Houston and Lagos.',
    E'The house is swept, the yam is in,\nthe goat has heard your name.\nCome home in December, child of the hill,\nthe gate is still the same.'),
  (5, 16, 'Drum Practice', 'video webm', 23, 2, 2, 'Every Thursday behind the hall. Come and join us.', '')
) as songs (song, number, title, type, plays, downloads, days, details, lyrics)
join tav_viveverove_artists on owner_id = demo.member(number);

insert into tav_viveverove_playlists (id, owner_id, name) values (demo.member(1), demo.member(1), 'For the kitchen');
insert into tav_viveverove_playlist_items (playlist_id, track_id)
select demo.member(1), demo.member(song) from unnest('{3,1,4}'::int[]) song;

insert into tav_viveverove_reports (track_id, reporter_id, reason) values
  (demo.member(2), demo.member(20), 'I think this is the song of a school choir, not hers.');
