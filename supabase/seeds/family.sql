-- Two families of the demo town: Bisi has a cousin abroad whom she does not know of, and one who has asked to connect.

insert into family_profiles (
  user_id, family_surname, mother_maiden_name, ancestral_compound, grandfather_name, ancestral_quarter, country_of_residence,
  discoverable
)
select demo.member(number), surname, mother, compound, grandfather, quarter, country, true
from (
  values
    (1, 'Adéyẹmọ', 'Balarinwa', 'Ilé Alágbẹ̀dẹ', 'Josiah Adéyẹmọ', 'Soriba', 'Nigeria'),
    (11, 'Balarinwa', 'Balarinwa', 'Ile Alagbede', '', 'Soriba', 'Canada'),
    (13, 'Alabede', '', 'Ilé Alágbẹ̀dẹ', '', 'Soriba', 'Nigeria')
) family (number, surname, mother, compound, grandfather, quarter, country);

insert into family_relationships (requester_id, relative_id) values
  (demo.member(13), demo.member(1));
