import { html } from 'lit-html'
import { draw } from '../../ui/draw'
import { config } from '../backend/config'

// One page for both places, "Community rules" and "Privacy": what members promise each other, and what the site
// promises them. Whoever changes what is stored or shown changes the words here in the same step.

const RULES = [
  [
    'Be kind.',
    'Speak to people here as you would at your neighbour’s door. No insults, no bullying, no shaming.',
  ],
  ['Be yourself.', 'Use your own name, your own photo and your true date of birth. One person, one account.'],
  [
    'Protect the young.',
    'Nothing sexual and nothing cruel. Never ask a child for photos, money or a private meeting.',
  ],
  ['No threats, no violence.', 'Do not threaten anybody, praise violence or call for it, at home or abroad.'],
  [
    'Keep private things private.',
    'No phone numbers, addresses, documents or private photos of others in public places.',
  ],
  ['Be honest about money.', 'No scams, no false giveaways, no collections in another person’s name.'],
  [
    'Check before you share.',
    'If you are not sure that news is true, ask first. Correct yourself when you were wrong.',
  ],
  ['Do not spam.', 'Businesses are welcome: they have their own place.'],
  ['Settle quarrels calmly.', 'Report what breaks these rules and leave the judging to the moderators.'],
] as const

const businesses = html`<button class="btn" type="button" data-action="advertise">Advertise with us</button>`
const backToPolicy = html`<p><a href="#privacy-policy" @click=${toPolicy}>Read the privacy policy</a></p>`

function toPolicy(event: Event): void {
  event.preventDefault()
  document.getElementById('privacy-policy')?.scrollIntoView()
}

const contact = () => {
  const email = config().privacyEmail?.trim()
  return email
    ? html`<a href=${`mailto:${email}`}>${email}</a>`
    : 'speak to a moderator on the forum (a contact email is coming soon).'
}

export function drawPrivacy(): void {
  draw(
    'privacyView',
    html`<div class="view-head">
        <button class="btn plain back" type="button" data-action="back">← All posts</button>
        <h1>Privacy &amp; Community Rules</h1>
        <p>How we treat each other here, and how the site treats what you tell it.</p>
      </div>
      <details class="card prose" open>
        <summary><h2>Community rules</h2></summary>
        <div class="prose">
          <ol>
            ${RULES.map(([rule, meaning]) => html`<li><b>${rule}</b> ${meaning}</li>`)}
          </ol>
          ${businesses}
          <h3>When a rule is broken</h3>
          <p>
            Every report is read by a moderator, a member of this community who has confirmed their sign-in with a second
            step. A moderator can hide a post or comment, send a warning, or suspend an account for a time or for good.
            Every such act is written down with the name of the moderator. A suspended member can still read.
          </p>
          <h3>If you think a decision is wrong</h3>
          <p>Write to us and say which decision you mean. Somebody who did not take it will look at it again.</p>
          ${backToPolicy}
        </div>
      </details>
      <article class="card prose" id="privacy-policy">
        <h2>Privacy policy</h2>
        <p class="soft">Last updated 1 January 2027</p>

        <h3>Who runs this site</h3>
        <p>
          Tavro Arkelo is run by volunteers of the Arkelo community. For questions about your information, or to see,
          correct or delete it: <span id="privacyContact">${contact()}</span>
        </p>

        <h3>What we collect</h3>
        <ul>
          <li>Your e-mail address, to sign you in. There are no passwords.</li>
          <li>
            Your first name, surname, date of birth, quarter and phone number when you register, and a profile photo if
            you are 18 or older. A business account adds the name of the business.
          </li>
          <li>
            What you put here yourself: posts, comments, photos, videos, messages, likes, follows, and the place of a
            post when you add one. Photos are sent without the hidden note of where they were taken.
          </li>
          <li>Where your browser takes notifications, while you have them switched on.</li>
          <li>Reports, warnings and suspensions.</li>
          <li>Who invited you, if you came by a member’s link, and where to pay a prize, if you win one.</li>
        </ul>

        <h3>Why</h3>
        <p>
          So that members know they are talking to real neighbours, so that the young are protected, and so that
          moderators can act when somebody is harmed. We do not sell your information, and no advertiser receives it.
        </p>

        <h3>Who can see what</h3>
        <ul>
          <li>
            <b>Everybody:</b> your first name and the first letter of your surname, your interests, your posts,
            comments and reposts, and your photo and quarter if you are 18 or older. Photos and videos of posts can be
            opened by anybody who has their address.
          </li>
          <li><b>Members:</b> which posts you like. Visitors see only how many like a post.</li>
          <li><b>Members who take part in a conversation:</b> the messages in it.</li>
          <li>
            <b>Admins only:</b> the bank details for a prize. They are stored encrypted, every look at them is written
            down, and they are deleted 30 days after the payment.
          </li>
          <li>
            <b>Moderators only:</b> your surname, date of birth and phone number, and reports. A report never tells the
            reported member who sent it.
          </li>
          <li><b>Only you:</b> how many members have viewed your posts.</li>
        </ul>

        <h3>Where it is stored</h3>
        <p>
          In a hosted database that only this site uses. Your browser keeps your sign-in, your settings and saved games
          on your own device; signing out removes the sign-in.
        </p>

        <h3>Features that need a word of their own</h3>
        <ul>
          <li>
            <b>Exam practice:</b> When you request past questions, Tavro sends only your selected exam, subject and year to
            ALOC. Your name, email and answers are not sent to the question provider. Practice answers remain in your
            current browser session. Tavro keeps a daily request count linked to your account to manage usage.
          </li>
          <li>
            <b>E-mail alerts:</b> sent only for what you choose. Every e-mail has a link that stops them without signing
            in.
          </li>
          <li>
            <b>Notifications on your phone:</b> travel through the service of your browser’s maker, which cannot read
            them. They are sent only for what you choose, and end when you sign out.
          </li>
          <li>
            <b>Live classes:</b> others in the room see and hear you when your camera or microphone is on. A host who
            records says so, and the recording is kept on the host’s own device.
          </li>
          <li><b>Private calls:</b> are not recorded by the site. Recording one needs the consent of everybody in it.</li>
          <li><b>Birthdays:</b> the day is shown only if you agree, and never the year.</li>
          <li><b>Home &amp; Abroad:</b> the country you live in is shown only if you join the directory.</li>
          <li>
            <b>Maps and videos:</b> a place opens in a public map, and linked videos play from their own service, only
            when you tap them.
          </li>
        </ul>

        <h3>Members under 18</h3>
        <p>
          You must be 13 or older to join. Members under 18 have coloured initials in place of a photo, and their
          quarter is never shown. They cannot become moderators or hosts.
        </p>

        <h3>Your rights</h3>
        <p>
          You can read and correct your details at any time under “Me”. “Delete my details” removes your profile and
          your private details at once; your posts stay, signed “Member”, unless you delete them first. You can ask us
          for a copy of everything we hold about you.
        </p>

        <h3>Changes</h3>
        <p>When this page changes in a way that matters to you, we say so in a Daily Update before it takes effect.</p>
      </article>`,
  )
}
