/*
 * Builds two foldable rule lists as lit-html templates, one for the game against the computer and
 * one for online rooms. Both go through block, which puts the title on the fold, numbers the rules
 * as an ordered list and adds a closing line when it gets one. The texts are fixed and read no
 * configuration, so a rule that depends on a setting has to describe both cases in words. Nothing
 * ties the two lists together: a rule that changes has to be reworded in each.
 */
import { html } from 'lit-html'

/** The rules in the members' own words, folded away under the table. */
const block = (title: string, rules: string[], closing?: string) => html`
  <details class="card gh-rules">
    <summary>${title}</summary>
    <ol>
      ${rules.map((rule) => html`<li>${rule}</li>`)}
    </ol>
    ${closing && html`<p class="soft">${closing}</p>`}
  </details>`

/**
 * Passes a closing line, which stands under the numbered rules inside the same fold. The numbers
 * that it names as possible bars to finishing, 1, 2, 5, 8 and 14, are the same five that the
 * configuration panel lists in ROWS, so the two have to change together.
 */
export const rules = () =>
  block(
    'How to play · Naija Whot rules',
    [
      'You play against one to four computer players. Everybody gets five cards, and you begin.',
      'Play a card of the active shape or of the same number as the card in play. The place names tell the shapes too: Gembo is Circle, Tasilu is Triangle, Pelusa is Cross, Brenti is Square and Senka is Star. A Whot 20 fits any card, and you call the next shape.',
      'If you can’t or don’t want to play, take one card from the market. That ends your turn.',
      'After a 1 (Hold on) or an 8 (Suspension) you play again. In a tournament with three or more players a 1 skips the next player instead. A 14 (General market) makes everyone else take one card, and you play again.',
      'A 2 makes the next player pick two cards, a 5 three. They may answer with the same number and pass the pick on; it never grows. The card configuration can switch this defence off: then the cards are picked at once and the turn is lost.',
      'Tap “📣 Last card” when you have two cards left, before you play one of them. If you forget, you pick two.',
      'The first empty hand wins. The card configuration can forbid finishing on a 1, 2, 5, 8 or 14. You may always finish on a Whot.',
      'When the market is empty, the played cards are shuffled into a new one. When nobody can draw any more, the lowest hand wins: numbers are added up, and Stars count double.',
      'This game runs on your device and is saved there. There are no fees, prizes or points.',
    ],
    'Whot is played differently from place to place. These are the rules at this table.',
  )

/**
 * Gives no closing line; block then yields undefined there, which lit-html draws as nothing. Both
 * the lobby and the room screen show this list. Its limits are repeated elsewhere and have to
 * agree: room.ts checks for a code of 12 characters, keeps the start button disabled below two
 * players and names the two minutes, and the invitation in online.ts names the 24 hours.
 */
export const onlineRules = () =>
  block('Multiplayer rules & invitations', [
    'Two to four registered members play. Open a table with “Challenge a friend”, then invite members by e-mail or send them the 12-character code. Your friends sign in, open Games → Arkelo Whot and enter the code. The host starts the game.',
    'Everybody gets five cards, which nobody else can see. The host plays first, then the others in the order in which they joined.',
    'Play a card of the active shape or of the same number. The place name on a card tells its shape. A Whot 20 fits any card and calls the next shape.',
    'If you can’t play, take a card from the market. That ends your turn.',
    'Public matches use the standard rules. A challenge uses the card configuration of the member who opened it.',
    'After a 1 or an 8 you play again; in a tournament with three or more players a 1 skips the next player. A 14 makes everyone else take one card, and you play again.',
    'A 2 makes the next player pick two cards, a 5 three. Where the table allows defending, they may answer with the same number; otherwise they pick at once and lose the turn.',
    'Call “Last card” before you play your second-to-last card, or pick two. A table may forbid finishing on some special cards.',
    'Played cards return to an empty market. When nobody can draw any more, the lowest hand wins; Stars count double.',
    'A room closes 24 hours after it was opened. To come back, sign in to the same account and enter the same code. A player who does nothing for two minutes can be skipped. Leaving a started game gives up your seat, and the last player left wins.',
    'Room codes are invitations, not sign-in codes. You can send ten e-mail invitations an hour. There are no bets, prizes or points. Your game against the computer stays saved on this device.',
  ])
