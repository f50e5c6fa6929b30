import { ask, befriend } from '../support/friends.ts'
import { expect, test } from '../support/town.ts'

test('one thing is heard at a time: another player and a ringing phone silence a clip, and a silent one goes on', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  await town.as(ada, `insert into threads (title, body, images) values ('The stream runs', 'At last.', $1)`, [
    [`${ada.id}/${'c'.repeat(32)}.webm`],
  ])
  const page = await memberPage(bola)
  await page.route('**/*.webm*', (route) =>
    route.fulfill({ path: 'tests/journeys/files/clip.webm', contentType: 'video/webm' }),
  )
  await page.goto('/')
  const clip = page.getByRole('article').filter({ hasText: 'The stream runs' }).locator('.clip video')
  /** Out of sight it rests, and what the page still fetches may push it there. */
  const plays = async () => {
    await clip.scrollIntoViewIfNeeded()
    return clip.evaluate((video: HTMLVideoElement) => !video.paused)
  }
  const isHeard = () => clip.evaluate((video: HTMLVideoElement) => !video.paused && !video.muted)
  await expect.poll(plays).toBe(true)

  const song = () =>
    clip.evaluate((video: HTMLVideoElement) => {
      const player = Object.assign(document.createElement('audio'), { src: video.src, loop: true })
      document.body.append(player)
      return player.play()
    })
  await song()
  await expect.poll(plays).toBe(true)
  await page
    .getByRole('article')
    .filter({ hasText: 'The stream runs' })
    .getByRole('button', { name: 'Turn sound on' })
    .click()
  await expect
    .poll(() => page.locator('audio').evaluate((player: HTMLAudioElement) => player.paused))
    .toBe(true)
  await expect.poll(isHeard).toBe(true)

  const chat = await befriend(town, ada, bola)
  await ask(town, ada, 'tav_call_start($1)', chat)
  await expect(page.getByRole('alertdialog')).toContainText('Incoming call')
  await expect.poll(isHeard).toBe(false)
})
