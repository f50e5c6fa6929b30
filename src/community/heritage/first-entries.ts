// The entries with which a demo town's archive begins. All of it is sample text about a made-up town. The database gets
// them from `supabase/seeds/heritage_first.sql`, which `npx tsx scripts/write-heritage.ts` writes from this file.

interface FirstEntry {
  title: string
  category: string
  account_type: 'documented' | 'oral' | 'disputed'
  year: number | null
  date_note: string
  /** What is stored. The page shows the reading in its place for as long as nobody has changed it. */
  body: string
  source_name: string
  reading: {
    body: string
    source_name: string
    /** Which of the two pictures of the hills goes with it. */
    photo?: 1 | 2
  }
}

export const CREDIT = 'Tavro Arkelo, sample text'
const SAMPLE = 'Sample text for a demo town, not a historical record.'

export const FIRST_ENTRIES: Record<string, FirstEntry> = {
  '93000000-0000-4000-8000-000000000001': {
    title: 'The hills are put on a heritage list',
    category: 'history',
    account_type: 'documented',
    year: 2007,
    date_note: 'Listed in 2007',
    body: 'In this sample the Arkelo Hills are entered on a list of places that may one day be protected. The entry describes the granite domes and what is left of the old town between them.',
    source_name: `${SAMPLE} A real entry names the list, the date and the number of the record.`,
    reading: {
      photo: 1,
      source_name: `${SAMPLE} A real reading names the list, the date, the number of the record and where to read it.`,
      body: `What was listed

In this sample the Arkelo Hills are entered on a list of places that may one day be protected. The record speaks of bare granite domes, of terraces where people farmed, and of house floors that can still be seen after the first rain.

What a listing means

A place on such a list is a candidate. Somebody has described it carefully, and a public office has agreed that it deserves a closer look. It does not say how old the town is, who founded it or whether a story about it is true. Those questions need sources of their own.

What changed in the town

Nothing at first. Farmers went on farming, and children went on sliding down the smooth rock behind the school. But visitors began to ask for the path, and somebody had to know the way. The oldest guide was seventy-one. The youngest was his granddaughter, who corrected him.`,
    },
  },
  '93000000-0000-4000-8000-000000000002': {
    title: 'A committee asks for more evidence',
    category: 'history',
    account_type: 'documented',
    year: 2015,
    date_note: 'Decision of 2015',
    body: 'Eight years after the listing a committee looks at the proposal again. It neither accepts nor refuses it, and asks for a better map and for the names of those who look after the place.',
    source_name: `${SAMPLE} A real entry names the committee, the session and the decision.`,
    reading: {
      photo: 2,
      source_name: `${SAMPLE} A real reading names the committee, the session and the paragraph of the decision.`,
      body: `The decision

In this sample a committee looks at the hills again, eight years after they were listed. It sends the proposal back. That is neither a yes nor a no: the members want a map that shows where the old town ends, and they want to know who will look after it.

How to read it

A decision like this records what a committee asked for on one day. It does not record what the town thought, and it is no judgement on the town's history. Whoever quotes it should quote the whole sentence, with its date.

What followed

The map was made by a class of fourteen-year-olds with two phones and a long rope. They found three terraces that nobody had drawn before, and one goat that did not wish to be measured. The teacher kept the first draft. It hangs in the staff room, goat included.`,
    },
  },
  '93000000-0000-4000-8000-000000000003': {
    title: 'The old town between the rocks',
    category: 'landmarks',
    account_type: 'oral',
    year: null,
    date_note: 'Before living memory',
    body: 'People say that Arkelo once stood on top of the hills and came down when the roads became safe. Round stone floors and grinding hollows can still be seen there.',
    source_name: `${SAMPLE} A real entry names the teller, the place and the day of the interview.`,
    reading: {
      photo: 1,
      source_name: `${SAMPLE} A real reading names each teller with the day of the interview, and the survey of the stones.`,
      body: `Up there

In this sample the old people say: our town stood between the rocks, where nobody could come upon it unseen. There was one way up, and it passed under the eyes of the watch.

What can be seen

Round floors of beaten earth lie between the boulders. In the flat rock beside them are hollows as deep as a hand, worn by grinding. A spring still runs in the dry months. None of this tells a year. It tells that people lived here, cooked here and were thirsty here.

Why they came down

Some say the roads had become safe. Some say the young wanted to be near the market. One grandmother says the truth is simpler: whoever has carried water up a hill for twenty years does not need a reason. All three answers are kept, because all three were given.`,
    },
  },
  '93000000-0000-4000-8000-000000000004': {
    title: 'The palace on the hilltop',
    category: 'landmarks',
    account_type: 'disputed',
    year: null,
    date_note: '',
    body: 'Between two boulders lies a long floor with a raised end. Some families call it the first palace. Others say that it was the house where the council met.',
    source_name: `${SAMPLE} A real entry names both accounts and who gave them.`,
    reading: {
      photo: 2,
      source_name: `${SAMPLE} A real reading names both accounts, who gave them and when.`,
      body: `One floor, two stories

Between two boulders lies a floor three times as long as any other, with a raised end. In this sample some families call it the first palace: here the king sat, and here a stranger waited until he was called.

The other account

Other families say that no king ever slept there. It was the house where the council met, and the raised end was for the drum, so that it could be heard below. They point to the stone with the worn edge. That, they say, is where the drummer put his foot.

What we can say

The floor is there. Both accounts were told by people who had them from their grandparents, and neither has been written down before. Until somebody finds more, this page keeps both and decides nothing. If your family knows a third one, send it with the name of whoever told you.`,
    },
  },
  '93000000-0000-4000-8000-000000000005': {
    title: 'How the rocks got their names',
    category: 'dialect',
    account_type: 'oral',
    year: null,
    date_note: '',
    body: 'Every large rock above the town has a name. Some say what it looks like, some who sat there, and one is a joke that everybody over sixty understands.',
    source_name: `${SAMPLE} A real entry names who gave each name and how it is spoken.`,
    reading: {
      photo: 1,
      source_name: `${SAMPLE} A real reading names who gave each name, and holds a recording of a native speaker.`,
      body: `Names for finding the way

A name was once the only map. In this sample the rock that looks like a sleeping cow is called the Cow, and whoever is told "left of the Cow" arrives. The Two Sisters stand so close that only a child passes between them.

Names for remembering

Other names keep a person. The Tailor's Seat is flat, shaded and has a view of the whole market. A tailor is said to have worked there for the light. Nobody knows his own name any more, only where he sat.

Names that change

The highest dome has three names, one for each quarter of the town that sees it. Ask in Soriba, Ferun and Meleku, and write down all three. A list that keeps only one of them is tidier, and tells less. How a name is spoken belongs to it: please send a recording when you can.`,
    },
  },
  '93000000-0000-4000-8000-000000000006': {
    title: 'The day of the new yam',
    category: 'festivals',
    account_type: 'documented',
    year: 1954,
    date_note: 'Programme printed in 1954',
    body: 'A printed programme lists the order of the day: greeting, procession, first cut, dancing, and "speeches, short". It is the oldest paper about the festival in this sample.',
    source_name: `${SAMPLE} A real entry names who keeps the programme and its pages.`,
    reading: {
      photo: 2,
      source_name: `${SAMPLE} A real reading names who keeps the programme, its printer and its pages.`,
      body: `A sheet of paper

In this sample somebody kept the programme of a new yam festival for seventy years, folded inside a hymn book. It lists the order of the day: greeting, procession, first cut, dancing, and "speeches, short". The last word is underlined twice, by hand.

What it proves

A printed programme shows what was planned. It shows that there was a festival in that year, and who was to carry what. It does not show whether it rained, whether the speeches were short, or how old the custom was by then.

What people add

Those who were children then remember the smoke, the new clothes and being sent to bed. One remembers that the first yam was cut with the wrong knife, and that nobody talked of anything else for a month. Memory and paper are kept side by side here, each under its own name.`,
    },
  },
  '93000000-0000-4000-8000-000000000007': {
    title: 'The night of the lamps',
    category: 'festivals',
    account_type: 'oral',
    year: null,
    date_note: 'Told in interviews',
    body: 'Once a year, people say, every house put a lamp outside its door, so that those who came home late from far away would find the whole town awake.',
    source_name: `${SAMPLE} A real entry names the tellers and the day of each interview.`,
    reading: {
      source_name: `${SAMPLE} A real reading names the tellers and the day of each interview.`,
      body: `A light at every door

In this sample the story goes like this. Once a year, when the harvest was in, every house put a lamp outside its door. Whoever had gone away to work came home in that week, often after dark, and from the last bend of the road the whole town could be seen.

Who tells it

Three people told it without having heard each other. In one account the lamps were of clay, in another of tin. In the third there was only one lamp, and it was carried from door to door by the youngest child who could be trusted with fire.

Why it is here

It is an inherited account, and so it is marked as oral tradition. Nobody has found a year for it, and we do not make one up. But it explains why some people in the town still leave the light on in that week, and say that they forgot.`,
    },
  },
  '93000000-0000-4000-8000-000000000008': {
    title: 'The king who walked to school',
    category: 'heroes',
    account_type: 'documented',
    year: 1988,
    date_note: 'School register of 1988',
    body: 'A school register notes that the late king came on foot on the first day of each term and read the names aloud. Those who were missing were fetched.',
    source_name: `${SAMPLE} A real entry names the register, its page and who keeps it.`,
    reading: {
      photo: 1,
      source_name: `${SAMPLE} A real reading names the register, its pages and who keeps it.`,
      body: `An entry in a register

In this sample a school register has one line that is not about a pupil. On the first day of each term the head teacher wrote: "The king came on foot and read the names." Then follow the names of those who were missing, and the hour at which they had been fetched.

The man in the stories

People who were pupils then tell more. He is said to have known every family's farm, and to have asked the answers of those who looked out of the window. He is said to have carried chalk in his sleeve.

Two kinds of knowing

The register is a record: it was written on the day, by somebody who was there. The chalk is a memory. Both honour him. Only the first can be looked up, and so this page says where it lies. No portrait is shown, because none has been found whose maker is known.`,
    },
  },
  '93000000-0000-4000-8000-000000000009': {
    title: 'The first leaders, as they are told',
    category: 'leaders',
    account_type: 'oral',
    year: null,
    date_note: 'Order differs between families',
    body: 'Families name the first leaders of the town in different orders. All of them agree on one thing: nobody was chosen who had not first settled a quarrel.',
    source_name: `${SAMPLE} A real entry names each family's speaker and the day of the interview.`,
    reading: {
      photo: 2,
      source_name: `${SAMPLE} A real reading names each family's speaker and the day of the interview.`,
      body: `Before there were lists

In this sample nobody wrote down who led the town at first. Families remember it, each beginning with somebody near to them. Laid side by side, the lists hold the same five people in four different orders.

What all agree on

Nobody was chosen who had not first settled a quarrel. One ended a dispute about a well by drinking last. One divided a field by letting one brother draw the line and the other choose his half. One is remembered only for having listened until both sides were tired.

How to use this page

It is no table of rulers, and no family's claim is weighed here. An inherited account shows what people found worth keeping. If your family tells it in a fifth order, send it with the name of the teller and the day on which you heard it. It will stand beside the others.`,
    },
  },
  '93000000-0000-4000-8000-000000000010': {
    title: 'Volunteers open the old path',
    category: 'heroes',
    account_type: 'documented',
    year: 2018,
    date_note: 'Work list of 2018',
    body: 'Thirty-four people signed the work list on the first Saturday. They cleared the old path up to the spring, and found the steps that everybody had said were only a story.',
    source_name: `${SAMPLE} A real entry names the work list and who keeps it.`,
    reading: {
      source_name: `${SAMPLE} A real reading names the work list, its dates and who keeps it.`,
      body: `Thirty-four names

In this sample a school exercise book holds the names of everybody who came on the first Saturday, with what they brought: cutlasses, two wheelbarrows, a pot of rice and "my uncle". They began at the bottom, where the path had grown over.

The steps

On the third Saturday somebody's cutlass rang. Under the roots lay a step, cut into the rock, and above it eleven more. Old people had always spoken of them. Everybody else had been too polite to say what they thought.

Keeping it open

The volunteers agreed on three rules: no stone is carried away, no name is scratched into the rock, and whoever goes up brings one thing down that does not belong there. The book is still in use. On its last page are the telephone tree and the recipe for the rice, which feeds thirty-four.`,
    },
  },
  '93000000-0000-4000-8000-000000000011': {
    title: 'Young people learn to guide',
    category: 'history',
    account_type: 'documented',
    year: 2021,
    date_note: 'First course in 2021',
    body: 'Twelve young people finish the first course for guides. They learn the path, first aid, and the sentence "We do not know" in three languages.',
    source_name: `${SAMPLE} A real entry names the course, its teachers and its list of names.`,
    reading: {
      source_name: `${SAMPLE} A real reading names the course, its teachers and its list of names.`,
      body: `A course of eight Saturdays

In this sample twelve young people learn to lead visitors through the hills. They learn the path, the weather and what to do about a twisted ankle. Two of the teachers are over seventy and had never called what they knew a subject.

The hardest sentence

Visitors ask how old the town is. The course has an answer, in three languages: "We do not know, and this is what we do know." A guide who makes up a year is asked to say where it stands written. Most did it once. None did it twice.

What remains

Each guide adds one thing to the town's memory: a name for a rock, a photo with its date, an interview with a neighbour. That is how this archive grows. You need no course for it. Somebody near you remembers something, and would like to be asked this week rather than next year.`,
    },
  },
}
