import type { JourneyTown, Member } from './town.ts'

/** Calls a function of the backend as this member, for what a journey only needs as its beginning. */
export async function ask<Answer = string>(
  town: JourneyTown,
  member: Member,
  call: string,
  ...values: unknown[]
) {
  const [row] = await town.as<{ answer: Answer }>(member, `select ${call} as answer`, values)
  return row!.answer
}

/** A member makes a group and invites another: its id. */
export async function foundGroup(
  town: JourneyTown,
  owner: Member,
  invited: Member,
  name: string,
): Promise<string> {
  const { id } = await ask<{ id: string }>(town, owner, `member_group_action('create', null, $1)`, {
    name,
    colour: 'gold',
    members: [invited.id],
  })
  return id
}

/** Two members accept a chat with each other: its id. */
export async function befriend(town: JourneyTown, one: Member, other: Member): Promise<string> {
  const chat = await ask(town, one, `tav_chat_direct_action('request', $1)`, other.id)
  await ask(town, other, `tav_chat_direct_action('accept', thread => $1)`, chat)
  return chat
}
