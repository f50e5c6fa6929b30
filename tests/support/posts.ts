import type { JourneyTown, Member } from './town.ts'

// What members write elsewhere while a journey goes on.

export async function publish(town: JourneyTown, author: Member, title: string): Promise<string> {
  const statement = `insert into threads (title, body) values ($1, 'Come early') returning id`
  const [post] = await town.as<{ id: string }>(author, statement, [title])
  return post!.id
}

export const comment = (town: JourneyTown, author: Member, post: string, body: string) =>
  town.as(author, 'insert into replies (thread_id, body) values ($1, $2)', [post, body])
