import { afterAll, beforeAll, expect, test } from 'vitest'
import { type DatabaseTown, openTown } from '../support/database.ts'

let town: DatabaseTown
beforeAll(async () => {
  town = await openTown()
})
afterAll(() => town.close())

const picture = new Blob(['0123456789'], { type: 'image/jpeg' })

/** A member with a photo of their own, who speaks to the file service without the page. */
async function photographer() {
  const member = await town.member()
  const { storage, auth } = await town.as(member)
  const photo = `${member.id}/mountain.jpg`
  const { data } = await auth.getSession()
  return { photos: storage.from('photos'), photo, token: data.session!.access_token }
}

test('a photo is copied under no other type, and into no bucket that takes none', async () => {
  const { photos, photo, token } = await photographer()
  expect((await photos.upload(photo, picture)).error).toBeNull()
  const copy = async (destinationKey: string, mimetype: string) => {
    const answer = await fetch(`${town.backendUrl}/storage/v1/object/copy`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
      body: JSON.stringify({
        bucketId: 'photos',
        sourceKey: photo,
        destinationKey: photo.replace('mountain', destinationKey),
        metadata: { mimetype },
      }),
    })
    return ((await answer.json()) as { message?: string }).message
  }
  const refused = 'This file cannot be kept here. Choose another one.'
  expect(await copy('drawing', 'image/svg+xml')).toBe(refused)
  expect(await copy('letter', 'application/xhtml+xml')).toBe(refused)
  expect(await copy('valley', 'image/jpeg')).toBeUndefined()
})

test('no other photo gets the name of one that others may have seen', async () => {
  const { photos, photo } = await photographer()
  const { data: door } = await photos.createSignedUploadUrl(photo)
  expect((await photos.upload(photo, picture)).error).toBeNull()
  expect((await photos.remove([photo])).data).toHaveLength(1)
  const other = new Blob(['9876543210'], { type: 'image/jpeg' })
  for (const { error } of [
    await photos.upload(photo, other),
    await photos.uploadToSignedUrl(photo, door!.token, other),
  ])
    expect(error?.message).toBe('This file cannot be kept here. Choose another one.')
})

test('no words are kept beside a photo', async () => {
  const { photos, photo } = await photographer()
  expect((await photos.upload(photo, picture, { metadata: { words: 'x'.repeat(900_000) } })).error).toBeNull()
  expect(await town.sql('select user_metadata from storage.objects where name = $1', [photo])).toEqual([
    { user_metadata: null },
  ])
})

test('the smaller picture does not come after the photo, by whatever door', async () => {
  const { photos, photo } = await photographer()
  const small = photo.replace('.jpg', '-800.jpg')
  const { data: door } = await photos.createSignedUploadUrl(small)
  expect((await photos.upload(photo, picture)).error).toBeNull()
  const late = await photos.uploadToSignedUrl(small, door!.token, picture)
  expect(late.error?.message).toBe('This file cannot be kept here. Choose another one.')
})
