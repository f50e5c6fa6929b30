import { truncate, writeFile } from 'node:fs/promises'
import type { Page, Route } from '@playwright/test'
import { expectAccessible } from '../support/accessible.ts'
import { filesPutAway } from '../support/files-put-away.ts'
import { refuseFiles } from '../support/private-window.ts'
import { said } from '../support/said.ts'
import { expect, type JourneyTown, loseAnswers, test } from '../support/town.ts'

test('three photos are published, one of them as a story with a caption', async ({ town, memberPage }) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await compose(page, 'Market day in Ferun!')
  await expect(page.getByRole('heading', { name: 'Latest posts' })).toBeHidden()
  const taken = await photo(page, 1600, 1200)
  // As a phone writes it: the place beside the picture.
  const place = Buffer.concat([Buffer.from([0xff, 0xe1, 0, 20]), Buffer.from('Exif\0\0 here we live')])
  const photographed = Buffer.concat([taken.subarray(0, 2), place, taken.subarray(2)])
  await choose(page, [taken, photographed, await photo(page, 3000, 1500)])
  await expect(thumbs(page)).toHaveCount(3)

  await page.getByRole('button', { name: 'Edit photo' }).first().tap()
  await page.getByText('Crop & rotate').tap()
  await page.getByLabel('Shape').selectOption('Story (9:16)')
  await page.getByRole('button', { name: 'B&W' }).tap()
  await page.getByText('Text, stickers & drawing').tap()
  await page.getByLabel('Caption', { exact: true }).fill('Tomatoes from the hills')
  await page.getByRole('button', { name: 'Use edited file' }).tap()
  await page.getByRole('button', { name: 'Publish post' }).tap()

  await expect(said(page)).toHaveText('Post published')
  await expect(page.getByText('Market day in Ferun!')).toBeVisible()
  const story = page.getByRole('group', { name: '1 of 3' })
  await expect(story).toBeInViewport({ ratio: 0.5 })
  // Upright, and therefore whole.
  await expect(story.getByRole('img')).toHaveCSS('object-fit', 'contain')
  expect((await story.boundingBox())!.height).toBeGreaterThan(600)
  await page.getByRole('button', { name: 'Next photo or video' }).tap()
  await expect(page.getByRole('group', { name: '2 of 3' })).toBeInViewport({ ratio: 0.6 })

  const [post] = await postsBy(town, ada.id)
  const stored = await page.evaluate(
    look,
    post!.images.map((path) => fileUrl(town, path)),
  )
  expect(stored).toMatchObject([
    { type: 'image/jpeg', width: 675, height: 1200 },
    { type: 'image/jpeg', width: 1600, height: 1200 },
    { type: 'image/jpeg', width: 1600, height: 800 },
  ])
  // The caption stands out from the even grey, and nothing else does.
  expect(stored[0]!.written).toBeGreaterThan(0.002)
  expect(stored[1]!.written).toBe(0)
  expect(stored[1]!.text).not.toContain('here we live')

  // The cards show a smaller one, which goes with the photo.
  await expect(story.getByRole('img')).toHaveJSProperty('naturalHeight', 800)
  expect(await filesOf(town, ada.id)).toHaveLength(6)
  await page.getByRole('button', { name: 'Delete post' }).tap()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete post' }).tap()
  await expect.poll(() => filesOf(town, ada.id)).toEqual([])
})

test('a file that cannot be taken gets its own sentence, and the rest stays', async ({
  town,
  memberPage,
}, test) => {
  const page = await memberPage(await town.member())
  await compose(page, 'Good morning')
  const one = await photo(page, 300, 200)
  await choose(page, [one, one, one, one, one])
  await expect(said(page)).toHaveText('You can add up to 4 photos with your selected media.')
  await expect(thumbs(page)).toHaveCount(4)
  await page.getByRole('button', { name: 'Remove photo' }).first().tap()

  const long = test.outputPath('wedding.mp4')
  await writeFile(long, '')
  await truncate(long, 50 * 1024 * 1024 + 1)
  await page.locator('#post-media').setInputFiles(long)
  await expect(said(page)).toHaveText('Choose a video up to 50 MB.')

  await choose(page, [Buffer.from('only words')])
  await expect(said(page)).toHaveText('Use JPG, PNG, WebP or GIF photos.')

  await page.getByText('Add location (optional)').tap()
  await page.getByLabel('Town / city').fill('Arkelo')
  await page.getByRole('button', { name: 'Publish post' }).tap()
  await expect(page.getByText('Choose the state for your location, or remove the location.')).toBeVisible()
  await expect(thumbs(page)).toHaveCount(3)
  await expect(details(page)).toHaveValue('Good morning')

  await page.getByLabel('State', { exact: true }).selectOption('Ondo')
  await expect(page.getByText('Choose the state for your location, or remove the location.')).toBeHidden()
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 7.1, longitude: 4.83, accuracy: 12 })
  await page.getByRole('button', { name: 'Use current location' }).tap()
  await expect(
    page.getByText('Map pin selected (7.10000, 4.83000). Approximate accuracy: 12 metres.'),
  ).toBeVisible()
  await expectAccessible(page, '#composer')
  await page.getByRole('button', { name: 'Publish post' }).tap()
  await expect(page.getByRole('link', { name: 'View location: Arkelo, Ondo, Nigeria' })).toHaveAttribute(
    'href',
    /7\.100000,4\.830000$/,
  )
})

test('a filmed clip is trimmed, published and played by another member', async ({ town, memberPage }) => {
  test.slow()
  const ada = await town.member()
  const page = await memberPage(ada)
  await compose(page, '')
  await page.getByRole('button', { name: 'Record video' }).tap()
  await expect(page.getByText(/Recording · 0:(0[5-9]|[1-5])/)).toBeVisible({ timeout: 15_000 })
  await expect(page.getByRole('button', { name: 'Publish post' })).toBeDisabled()
  await expect(page.getByRole('button', { name: 'Stop and use video' })).toBeInViewport({ ratio: 1 })
  await page.getByRole('button', { name: 'Stop and use video' }).tap()

  await page.getByRole('button', { name: 'Edit video 1' }).tap()
  await page.getByText('Trim & sound').tap()
  await page.getByLabel('End (seconds)').fill('2.5')
  await page.getByRole('button', { name: 'Use edited file' }).tap()
  await expect(page.getByText(/^Tavro-edited-video/)).toBeVisible({ timeout: 20_000 })
  await page.getByRole('button', { name: 'Publish post' }).tap()
  await expect(said(page)).toHaveText('Post published')

  const [post] = await postsBy(town, ada.id)
  const other = await memberPage(await town.member())
  await other.goto(`/#post-${post!.id}`)
  const length = await other.getByLabel('Update video 1').evaluate(async (video: HTMLVideoElement) => {
    video.muted = true
    await video.play()
    await new Promise((done) => video.addEventListener('ended', done))
    return video.currentTime
  })
  expect(length).toBeGreaterThan(1.2)
  expect(length).toBeLessThan(4)
})

test('the camera goes off with its panel, and the clip is kept', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.addInitScript(() => {
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      window.filmed = await ask(wanted)
      return window.filmed
    }
  })
  await compose(page, 'Rehearsal')
  await page.getByRole('button', { name: 'Record video' }).tap()
  await expect(page.getByText(/Recording · 0:(0[1-9]|[1-5])/)).toBeVisible()
  await page.evaluate(() => window.TavroCommunity.signIn())
  await expect(page.locator('#registerPanel')).toBeVisible()
  expect(await page.evaluate(() => window.filmed.getTracks().map((track) => track.readyState))).toEqual([
    'ended',
    'ended',
  ])

  await page.evaluate(() => window.TavroCommunity.composeUpdate())
  await expect(page.getByLabel('Selected video 1')).toBeVisible()
  await expect(details(page)).toHaveValue('Rehearsal')
})

test('a line that breaks while photos travel publishes nothing, and the next try once', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const ada = await town.member()
  const page = await memberPage(ada)
  await compose(page, 'Harvest')
  await choose(page, [await photo(page, 400, 300), await photo(page, 300, 300), await photo(page, 300, 400)])
  await expect(thumbs(page)).toHaveCount(3)

  let uploads = 0
  const breaks = (route: Route) =>
    route.request().method() === 'POST' && ++uploads === 3 ? route.abort() : route.continue()
  await page.route('**/storage/v1/object/photos/**', breaks)
  const publish = page.getByRole('button', { name: 'Publish post' })
  await publish.evaluate((button) => button.scrollIntoView({ block: 'end' }))
  await publish.tap()
  await expect(
    page.getByText('Your media did not upload: Check your connection and try again.'),
  ).toBeInViewport({ ratio: 1 })
  expect(await postsBy(town, ada.id)).toEqual([])
  await expect.poll(() => filesOf(town, ada.id)).toEqual([])
  await expect(details(page)).toHaveValue('Harvest')

  await publish.tap()
  await expect(said(page)).toHaveText('Post published')
  const posts = await postsBy(town, ada.id)
  expect(posts).toHaveLength(1)
  expect(await filesOf(town, ada.id)).toEqual([...posts[0]!.images].sort())
})

test('a post whose confirmation got lost keeps its photo and is not published twice', async ({
  town,
  memberPage,
  faults,
}) => {
  test.slow()
  faults.expect(/ERR_FAILED/)
  const ada = await town.member()
  const page = await memberPage(ada)
  const publish = page.getByRole('button', { name: 'Publish post' })
  // The post arrives, but from then on no answer does.
  const publishInVain = async () => {
    await loseAnswers(page, '**/rest/v1/threads*')
    await publish.tap()
    await expect(page.getByText(/^The connection dropped before we heard/)).toBeVisible()
    await page.unroute('**/rest/v1/threads*')
  }

  await compose(page, 'Harvest')
  await choose(page, [await photo(page, 400, 300)])
  await expect(thumbs(page)).toHaveCount(1)
  await publishInVain()
  await publish.tap()
  await expect(said(page)).toHaveText('Post published')
  const posts = await postsBy(town, ada.id)
  expect(posts).toHaveLength(1)
  expect(await filesOf(town, ada.id)).toEqual(posts[0]!.images)

  // What was written since is another post, and the member decides about it.
  await compose(page, 'The rain')
  await publishInVain()
  await details(page).fill('The rain has come')
  await publish.tap()
  await expect(page.getByText(/^Your post was published the first time/)).toBeVisible()
  expect(await postsBy(town, ada.id)).toHaveLength(2)
  await expect(details(page)).toHaveValue('The rain has come')
})

test('a long upload shows how far it is and can be stopped, and a clip that was cut off is refused', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await compose(page, 'The dance of the masquerades')
  const box = (name: string, length: number) => {
    const bytes = Buffer.alloc(length)
    bytes.writeUInt32BE(length)
    bytes.write(name, 4)
    return bytes
  }
  const film = box('mdat', 1_500_000)
  const chooseClip = (buffer: Buffer) =>
    page.locator('#post-media').setInputFiles({ name: 'dance.mp4', mimeType: 'video/mp4', buffer })
  await chooseClip(film)
  await expect(said(page)).toHaveText(/^That video is incomplete and would not play\./)
  await chooseClip(Buffer.concat([film, box('moov', 100)]))
  await expect(page.getByText('dance.mp4')).toBeVisible()

  const line = await page.context().newCDPSession(page)
  await line.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 0,
    downloadThroughput: -1,
    uploadThroughput: 100_000,
  })
  await page.getByRole('button', { name: 'Publish post' }).tap()
  const sent = () =>
    page.getByRole('progressbar', { name: 'Upload' }).evaluate((bar: HTMLProgressElement) => bar.value)
  await expect.poll(sent).toBeGreaterThan(5)
  await page.getByRole('button', { name: 'Stop upload' }).tap()
  await expect(page.getByText('Upload stopped. Your post is still here.')).toBeVisible()
  await expect(page.getByText('dance.mp4')).toBeVisible()
  await expect(details(page)).toHaveValue('The dance of the masquerades')
  expect(await filesOf(town, ada.id)).toEqual([])
})

test('Back in the middle of a post asks before everything is gone', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await compose(page, 'The long story of the bridge')
  const asked = page.waitForEvent('dialog')
  await page.evaluate(() => history.back())
  await (await asked).dismiss()
  await expect(details(page)).toHaveValue('The long story of the bridge')

  page.once('dialog', (dialog) => dialog.dismiss())
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await expect(details(page)).toHaveValue('The long story of the bridge')
  page.once('dialog', (dialog) => dialog.accept())
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await expect(details(page)).toBeHidden()
})

test('a post being written is there again when the phone has loaded the page anew, and gone with the sign-out', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member()
  const page = await memberPage(ada)
  await compose(page, 'The long story of')
  await page.getByText('Add location (optional)').tap()
  await page.getByLabel('Town / city').fill('Arkelo')
  await page.getByLabel('State', { exact: true }).selectOption('Ondo')
  await choose(page, [await photo(page, 300, 200), await photo(page, 200, 300)])
  await page.locator('#post-media').setInputFiles('tests/journeys/files/clip.webm')
  await page.getByRole('button', { name: 'Remove photo' }).first().tap()
  await expect(page.getByLabel('Selected video 1')).toBeVisible()
  // The browser puts files away a moment after they were chosen.
  await expect.poll(() => page.evaluate(filesPutAway)).toEqual([1, 1])
  // A phone does not ask.
  page.on('dialog', (dialog) => dialog.accept())
  await page.reload()
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await expect(details(page)).toHaveValue('The long story of')
  await expect(page.getByLabel('Town / city')).toHaveValue('Arkelo')
  await expect(page.getByLabel('State', { exact: true })).toHaveValue('Ondo')
  await expect(thumbs(page)).toHaveCount(1)
  await expect(page.getByText('clip.webm')).toBeVisible()

  await page.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
  await expect(said(page)).toHaveText('You have been signed out.')
  await page.evaluate(
    async ({ access_token, refresh_token }) => {
      await window.TavroCommunity.client!.auth.setSession({ access_token, refresh_token })
    },
    await ada.signIn(),
  )
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await expect(details(page)).toHaveValue('')
  await expect(page.getByLabel('Town / city')).toBeHidden()
  await expect(thumbs(page)).toHaveCount(0)
  await expect.poll(() => page.evaluate(async () => (await indexedDB.databases()).length)).toBe(0)
})

test('what was chosen in a tab that is closed goes with the sign-out', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await compose(page, 'The long story of')
  await choose(page, [await photo(page, 300, 200)])
  await expect.poll(() => page.evaluate(filesPutAway)).toEqual([1])
  const tab = await page.context().newPage()
  await page.close()
  await tab.goto('/')
  await tab.waitForFunction(() => window.TavroCommunity.isRegistered())
  await tab.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
  await expect.poll(() => tab.evaluate(async () => (await indexedDB.databases()).length)).toBe(0)
})

test('a map pin is told of as long as it goes with the post', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 7.4, longitude: -5.1, accuracy: 30 })
  await compose(page, 'Rain')
  const panel = page.locator('#postLocation')
  await panel.getByText('Add location (optional)').tap()
  await page.getByRole('button', { name: 'Use current location' }).tap()
  const told = 'Map pin selected (7.40000, -5.10000). Approximate accuracy: 30 metres.'
  await expect(panel.getByRole('status')).toContainText(told)
  page.on('dialog', (dialog) => dialog.accept())
  await page.reload()
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await expect(panel.getByRole('status')).toContainText(told)
  await page.getByRole('button', { name: 'Remove location' }).tap()
  await expect(panel).not.toHaveAttribute('open')

  // One that was opened and left empty folds as well.
  await panel.getByText('Add location (optional)').tap()
  await page.getByRole('button', { name: 'Remove location' }).tap()
  await expect(panel).not.toHaveAttribute('open')
})

test('who edits a photo by keys goes on at its button', async ({ town, memberPage }) => {
  const page = await memberPage(await town.member())
  await compose(page, 'Rain')
  await choose(page, [await photo(page, 300, 200)])
  const edit = page.locator('[data-edit-photo="0"]')
  await edit.press('Enter')
  await expect(page.getByText('Adjust the photo, then use the edited copy.')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(edit).toBeFocused()
  await expect(edit).toBeEnabled()
})

test('a chosen photo outlives a reload also where the browser keeps no files', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  await page.addInitScript(refuseFiles)
  await compose(page, 'The bridge')
  await choose(page, [await photo(page, 300, 200)])
  await expect.poll(() => page.evaluate(filesPutAway)).toEqual([1])
  page.on('dialog', (dialog) => dialog.accept())
  await page.reload()
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await expect(thumbs(page)).toHaveCount(1)
  await page.getByRole('button', { name: 'Publish post' }).tap()
  await expect(said(page)).toHaveText('Post published')
})

test('the author changes the words of a post', async ({ town, memberPage, faults }) => {
  faults.expect(/400 .*tav_edit_update/)
  await town.sql(`insert into blocked_words values ('ghost road') on conflict do nothing`)
  const page = await memberPage(await town.member())
  await compose(page, 'The ghost road is closed on Friday.')
  await page.getByRole('button', { name: 'Publish post' }).tap()
  await expect(said(page)).toHaveText('Your post is waiting for a moderator to check it.')
  await page.getByRole('button', { name: 'Edit post' }).tap()
  const dialog = page.getByRole('dialog', { name: 'Edit your post' })
  await dialog.getByLabel('Details').fill('')
  await dialog.getByRole('button', { name: 'Save changes' }).tap()
  await expect(dialog.getByRole('alert')).toHaveText('A post without photos needs some details.')

  await dialog.getByLabel('Details').fill('The road is closed on Saturday.')
  // A slip of the thumb beside the dialog.
  await page.touchscreen.tap(200, 20)
  await dialog.getByRole('button', { name: 'Save changes' }).tap()
  await expect(said(page)).toHaveText('Post updated. Flagged content may wait for review.')
  // A closed dialog leaves the page with the next picture, and its text with it.
  await expect(page.getByRole('article').getByText('The road is closed on Saturday.')).toBeVisible()
})

declare global {
  interface Window {
    filmed: MediaStream
  }
}

async function compose(page: Page, text: string) {
  await page.goto('/')
  await page.getByRole('button', { name: 'Share a post' }).tap()
  await details(page).fill(text)
}

const details = (page: Page) => page.getByRole('textbox', { name: 'Details' })

const thumbs = (page: Page) => page.locator('#post-thumbs img')

const choose = (page: Page, photos: Buffer[]) =>
  page
    .locator('#post-media')
    .setInputFiles(photos.map((buffer, i) => ({ name: `photo-${i}.jpg`, mimeType: 'image/jpeg', buffer })))

/** An evenly red JPEG of this size. */
async function photo(page: Page, width: number, height: number) {
  const bytes = await page.evaluate(
    async ([width, height]) => {
      const canvas = new OffscreenCanvas(width!, height!)
      const pen = canvas.getContext('2d')!
      pen.fillStyle = '#c8321e'
      pen.fillRect(0, 0, width!, height!)
      const file = await canvas.convertToBlob({ type: 'image/jpeg' })
      return [...new Uint8Array(await file.arrayBuffer())]
    },
    [width, height],
  )
  return Buffer.from(bytes)
}

/** What stored pictures are, and how much of each differs clearly from its corner. */
const look = (urls: string[]) =>
  Promise.all(
    urls.map(async (url) => {
      const file = await (await fetch(url)).blob()
      const picture = await createImageBitmap(file)
      const { width, height } = picture
      const pen = new OffscreenCanvas(width, height).getContext('2d')!
      pen.drawImage(picture, 0, 0)
      const { data } = pen.getImageData(0, 0, width, height)
      let written = 0
      for (let i = 0; i < data.length; i += 4) if (Math.abs(data[i]! - data[0]!) > 60) written++
      return { type: file.type, width, height, written: written / width / height, text: await file.text() }
    }),
  )

const fileUrl = (town: JourneyTown, path: string) =>
  `${town.backendUrl}/storage/v1/object/public/photos/${path}`

const postsBy = (town: JourneyTown, author: string) =>
  town.sql<{ id: string; images: string[] }>('select id, images from threads where author_id = $1', [author])

/** What the member has uploaded, beside the profile photo. */
async function filesOf(town: JourneyTown, member: string) {
  const files = await town.sql<{ name: string }>(
    `select name from storage.objects where name like $1 || '/%' and name not like '%/avatar-%' order by name`,
    [member],
  )
  return files.map((file) => file.name)
}
