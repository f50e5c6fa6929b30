import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Member } from '../support/members.ts'
import { openTown, signedIn, type Town } from './town.ts'

// Scripts send what no page does. They are refused as members are: in a sentence, and never as a fault of the site.

let town: Town
let ada: Member
let key: string
const taken = crypto.randomUUID()
beforeAll(async () => {
  town = await openTown({ secrets: { PAYSTACK_SECRET_KEY: 'test-key' } })
  ada = await town.member({ moderator: true })
  key = (await ada.signIn()).access_token
  const group = `member_group_action('create', null, '{"name": "Farmers", "colour": "navy"}', $1)`
  await town.ask(signedIn((await town.member()).id), group, taken)
})
afterAll(() => town.close())

test.each([
  [`member_group_action('create', null, '{}', null)`, 'This group was not made.'],
  [`member_group_action('create', null, '{}', '${taken}')`, 'This group was not made.'],
  [`tav_chat_send('group', '${taken}', 'Hello', p_id => null)`, 'This message did not arrive.'],
  [`tav_call_start('${taken}', null)`, 'This call is not available.'],
  ['set_my_birthday(31, 2, true)', 'Choose a day and a month of the calendar.'],
  ['set_my_birthday(99999, 2, true)', 'Choose a day and a month of the calendar.'],
  ['tav_live_link_request(null)', 'Write the topic in 5 to 120 characters.'],
  [`tav_staff_manage('promote')`, 'Choose what to do with these duties.'],
  [`tav_viveverove_playlist('create', null, 'Songs')`, 'This playlist is not there any more.'],
  [
    `tav_ground('create', null, '{"kind": "work", "consent": true, "neutral": true}', null)`,
    'This room is private.',
  ],
  [
    `tav_voting('create', null, '{"question": "Where?", "options": ["Here", "There"], "days": 1}', null)`,
    'Choose when voting closes.',
  ],
])('%s: %s', async (call, sentence) => {
  expect(await town.try(signedIn(ada.id, 'aal2'), `select ${call}`)).toContain(sentence)
})

const nested = Array.from({ length: 200 }).reduce<unknown>((list) => [list], 'yam')
const oddly = { toString: 1 }
test.each<[method: string, address: string, body: unknown, status: number]>([
  ['POST', 'rest/v1/tav_pos_sales', { status: 'voided' }, 403],
  ['PATCH', 'rest/v1/tav_pos_sales?status=eq.completed', { status: 'voided' }, 403],
  ['DELETE', 'rest/v1/tav_pos_sales?status=eq.completed', undefined, 403],
  ['POST', 'rest/v1/threads', { title: 'Yams', images: nested }, 413],
  [
    'POST',
    'rest/v1/ad_requests',
    { business: 'Yams', contact_name: 'Ada', phone: '08031234567', weeks: 1, preferred_start: 'infinity' },
    400,
  ],
  ['POST', 'rest/v1/rpc/tav_search', { p_words: nested }, 413],
  ['POST', 'functions/v1/tavro-live', { action: oddly }, 400],
  ['POST', 'functions/v1/tavro-live', { action: 'hall-turn', session: oddly, target: nested }, 403],
  ['POST', 'functions/v1/tavro-live', { action: 'moderate-audio', session: taken, target: nested }, 403],
  ['POST', 'functions/v1/tavro-calls', { action: 'end', call: oddly }, 403],
  ['POST', 'functions/v1/tavro-pay', { action: 'verify', reference: oddly }, 403],
  ['POST', 'functions/v1/tavro-exam-practice', { exam: oddly, subject: 'biology', year: nested }, 403],
  ['POST', 'functions/v1/tavro-pay', { action: 'init', purpose: oddly, amount: nested }, 403],
])('%s %s %j', async (method, address, body, status) => {
  const answer = await fetch(`${town.backendUrl}/${address}`, {
    method,
    headers: { apikey: town.anonKey, authorization: `Bearer ${key}`, 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })
  expect(answer.status, await answer.text()).toBe(status)
})
