import type { Page } from '@playwright/test'
import { expectAccessible } from '../support/accessible.ts'
import { gate } from '../support/gate.ts'
import { untilHearing } from '../support/hearing.ts'
import { said } from '../support/said.ts'
import { expect, type JourneyTown, loseAnswers, type Member, test } from '../support/town.ts'

interface Post {
  title?: string
  body?: string
  category?: 'discussion' | 'shoutouts' | 'challenges'
  status?: 'visible' | 'held'
  images?: string[]
}

async function publish(town: JourneyTown, author: Member, post: Post = {}): Promise<string> {
  const { title = 'Daily update', body = 'All is well.', category = 'discussion' } = post
  const [row] = await town.sql<{ id: string }>(
    `insert into threads (title, body, category, status, images, author_id) values ($1, $2, $3, $4, $5, $6) returning id`,
    [title, body, category, post.status ?? 'visible', post.images ?? [], author.id],
  )
  return row!.id
}

const card = (page: Page, text: string) => page.locator('[data-feed-key^="post-"]', { hasText: text })

test('a visitor reads the latest posts, and a Daily Update by its link alone', async ({ town, page }) => {
  const ada = await town.member({ firstName: 'Ada' })
  await publish(town, ada, { title: 'Thank you, Meleku youth', category: 'shoutouts' })
  const daily = await publish(town, ada, { body: 'Rain over the hills tonight.' })
  // More than the home page shows.
  await town.sql(
    "insert into threads (title, body, author_id) select 'Daily ' || n, 'Rain', $1 from generate_series(1, 20) n",
    [ada.id],
  )

  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Ẹ káàbọ̀ to Tavro' })).toBeVisible()
  await expect(card(page, 'Thank you, Meleku youth')).toBeVisible()
  await expect(page.getByText('📸 Daily Updates are for members')).toBeVisible()
  await expect(page.getByText('Rain over the hills tonight.')).toHaveCount(0)

  await page.goto('about:blank')
  await page.goto(`/#post-${daily}`)
  await expect(page.getByText('Rain over the hills tonight.')).toBeVisible()
  await expect(page.getByText('Sign in to comment, like and share photos.')).toBeVisible()
})

test('under a post without comments it says so at once, and soon after a lost answer', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/Failed to load resource/)
  const ada = await town.member({ firstName: 'Ada' })
  await publish(town, ada, { title: 'Quiet evening' })
  const page = await memberPage(ada)
  let questions = 0
  const answer = gate()
  await page.route('**/rpc/tav_comments', async (route) => {
    if (++questions === 1) return route.abort()
    await answer.opened
    await route.continue()
  })
  await page.goto('/')
  await card(page, 'Quiet evening').getByRole('button', { name: 'Comment' }).tap()
  await expect(page.getByText('Loading comments…')).toBeVisible()
  answer.open()
  await expect(page.getByText('No comments yet. Start the conversation.')).toBeVisible()
})

test('a like shows at once here and soon there; one that is refused goes back', async ({
  town,
  memberPage,
  faults,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  await publish(town, ada, { title: 'Cocoa is ready' })
  const here = await memberPage(ada)
  const there = await memberPage(bola)
  await Promise.all([here.goto('/'), there.goto('/')])
  const like = (page: Page) => card(page, 'Cocoa is ready').locator('[data-feed-like]')
  await expect(like(there)).toHaveText('Like')
  await untilHearing(there)

  // Likes are told at most once a minute, and others like things in this town too.
  await town.sql(`update tav_likes_told set at = '-infinity' where true`)
  const line = gate()
  await here.route('**/rest/v1/likes*', async (route) => {
    await line.opened
    await route.continue()
  })
  await like(here).click()
  await expect(like(here)).toHaveText('Liked · 1')
  line.open()
  await expect(like(there)).toHaveText('Like · 1')

  faults.expect(/status of 400/)
  await town.sql(
    `insert into app.member_limits (member_id, blocked, reason) values ($1, '{reactions}', 'Spam')`,
    [bola.id],
  )
  await like(there).click()
  await expect(said(there)).toHaveText('Your account is restricted: Spam')
  await expect(like(there)).toHaveText('Like · 1')
})

test('a comment being typed survives what others do, and reaches the post in place', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, { title: 'The road to the palace' })
  const page = await memberPage(bola)
  await page.goto('/')
  const talk = card(page, 'The road to the palace')
  await talk.getByRole('button', { name: 'Comment' }).click()
  const box = talk.getByPlaceholder('Write a comment…')
  await box.pressSequentially('I will bring ')
  await untilHearing(page)

  await publish(town, ada, { title: 'News from the market' })
  await town.sql(`insert into replies (thread_id, body, author_id) values ($1, 'Good news!', $2)`, [
    post,
    ada.id,
  ])
  await expect(card(page, 'News from the market')).toBeVisible()
  await expect(talk.getByText('Good news!')).toBeVisible()
  await expect(box).toBeFocused()
  await page.keyboard.type('a shovel.')
  await expect(box).toHaveValue('I will bring a shovel.')

  await talk.getByRole('button', { name: 'Post comment' }).click()
  await expect(talk.getByText('Comment posted.')).toBeVisible()
  await expect(talk.getByText('I will bring a shovel.')).toBeVisible()
  await expect(box).toHaveValue('')
  await expect(talk.locator('[data-feed-comments]')).toHaveText('Comment · 2')
})

test('a comment of which only the confirmation got lost counts as posted', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const post = await publish(town, await town.member(), { title: 'Who buys bread?' })
  const page = await memberPage(await town.member())
  await page.goto('/')
  await page.route('**/rest/v1/replies*', async (route) => {
    if (route.request().method() !== 'POST') return route.continue()
    await route.fetch()
    await route.abort()
  })
  const talk = card(page, 'Who buys bread?')
  await talk.getByRole('button', { name: 'Comment' }).click()
  await talk.getByPlaceholder('Write a comment…').fill('I do.')
  await talk.getByRole('button', { name: 'Post comment' }).click()
  await expect(talk.getByText('Comment posted.')).toBeVisible()
  expect(await town.sql('select from replies where thread_id = $1', [post])).toHaveLength(1)
})

test('a comment that nobody confirmed waits in its field, and leaves it when it shows', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const post = await publish(town, await town.member(), { title: 'Who sings on Sunday?' })
  const page = await memberPage(await town.member())
  await page.goto(`/#post-${post}`)
  await loseAnswers(page, '**/rest/v1/replies*')
  const box = page.getByLabel('Add a comment')
  await box.fill('The youth choir.')
  await page.getByRole('button', { name: 'Post comment' }).click()
  await expect(page.getByText(/^The connection dropped before we heard/)).toBeVisible()
  await expect(box).toHaveValue('The youth choir.')

  await page.unroute('**/rest/v1/replies*')
  await page.reload()
  await expect(page.locator('.comment', { hasText: 'The youth choir.' })).toBeVisible()
  await expect(box).toHaveValue('')
  expect(await town.sql('select from replies where thread_id = $1', [post])).toHaveLength(1)
})

test('an answer begun on a card goes on on the page of the post, also after a reload, and goes with the sign-out', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, { title: 'Who can mend a roof?' })
  await town.sql(`insert into replies (thread_id, body, author_id) values ($1, 'Ask the carpenters.', $2)`, [
    post,
    ada.id,
  ])
  const page = await memberPage(bola)
  await page.goto('/')
  const talk = card(page, 'Who can mend a roof?')
  const box = talk.getByPlaceholder('Write a reply…')
  await talk.getByRole('button', { name: 'Comment' }).click()
  await talk.getByRole('button', { name: 'Reply', exact: true }).click()
  await box.fill('They are')

  await page.reload()
  await talk.getByRole('button', { name: 'Comment' }).click()
  await expect(talk.getByText('Replying to Ada O.')).toBeVisible()
  await expect(box).toHaveValue('They are')
  await talk.getByRole('button', { name: 'Open full post for more options' }).click()
  const answer = page.getByLabel('Your reply to Ada O.')
  await expect(answer).toHaveValue('They are')
  await answer.fill('They are away.')
  await page.getByLabel('Add a comment').fill('I come on Monday.')
  await page.getByRole('button', { name: '← All posts' }).click()
  await expect(box).toHaveValue('They are away.')
  await talk.getByRole('button', { name: 'Post reply' }).click()
  await expect(talk.locator('.answer', { hasText: 'They are away.' })).toBeVisible()
  await expect(talk.getByPlaceholder('Write a comment…')).toHaveValue('I come on Monday.')

  await page.evaluate(() => window.TavroCommunity.client!.auth.signOut({ scope: 'local' }))
  await expect(said(page)).toHaveText('You have been signed out.')
  expect(await page.evaluate(() => JSON.stringify(sessionStorage))).not.toContain('Monday')
})

test('a follow is asked for, approved and ended', async ({ town, memberPage }) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  await publish(town, ada, { title: 'Drums at dusk' })
  const page = await memberPage(bola)
  await page.goto('/')
  const follow = card(page, 'Drums at dusk').locator('[data-social-follow]')
  await expect(follow).toHaveText('Follow')
  await follow.click()
  await expect(said(page)).toHaveText('Follow request sent. They must approve it.')
  await expect(follow).toHaveText('Requested · cancel')
  // What is said while something is open stands in front of it.
  await card(page, 'Drums at dusk').locator('[data-member-profile]').first().click()
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: 'Request sent · cancel' }).click()
  await expect(said(sheet)).toHaveText('Follow updated')
  await sheet.getByRole('button', { name: 'Request to follow' }).click()
  await expect(said(sheet)).toHaveText('Follow request sent. They must approve it.')
  await page.keyboard.press('Escape')

  const other = await memberPage(ada)
  await other.goto('/')
  await expect(other.getByRole('heading', { name: 'Ẹ káàbọ̀, Ada' })).toBeVisible()
  await other.evaluate(() => window.TavroCommunity.signIn())
  await other.getByText('Your follows · 0 followers').click()
  await expect(other.getByText(`Follow request from ${bola.name}`)).toBeVisible()
  await other.getByRole('button', { name: 'Approve' }).click()
  await expect(other.getByText(`${bola.name} follows you`)).toBeVisible()

  // The open page is told.
  await expect(follow).toHaveText('Following ✓')
  await follow.click()
  await expect(follow).toHaveText('Follow')
})

test('markup and scripts in a post stay text wherever it shows', async ({ town, memberPage }) => {
  const title = '<img src=x onerror="window.broken=1"> title'
  const body = '<script>window.broken=1</script> <b>body</b> javascript:alert(1)'
  const ada = await town.member({ firstName: 'Ada' })
  const post = await publish(town, ada, { title, body })
  await town.sql(`insert into replies (thread_id, body, author_id) values ($1, $2, $3)`, [post, body, ada.id])
  const page = await memberPage(await town.member())

  await page.goto('/')
  const onHome = card(page, title)
  await expect(onHome).toContainText(body)
  await onHome.getByRole('button', { name: 'Comment' }).click()
  await expect(onHome.locator('.comment')).toContainText(body)
  await onHome
    .getByRole('button', { name: `View ${ada.name} profile` })
    .first()
    .click()
  await expect(page.getByRole('dialog').getByText(title)).toBeVisible()
  await page.getByRole('button', { name: 'Close profile' }).click()

  await page.getByRole('button', { name: 'See all' }).click()
  await expect(page.locator('#threadList').getByText(title)).toBeVisible()
  await page.locator('#threadList').getByText(title).click()
  await expect(page.getByRole('heading', { name: title })).toBeVisible()
  await expect(page.locator(`#threadView p`, { hasText: body })).toHaveCount(2)
  expect(await page.evaluate(() => 'broken' in window)).toBe(false)
})

test('home, list, post page and profile can be used by keyboard and screen reader', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  const images = ['a', 'b'].map((letter) => `${ada.id}/${letter.repeat(32)}.webp`)
  const post = await publish(town, ada, {
    title: 'Two photos',
    body: 'Come!\n\n📍 Town hall, Soriba',
    images,
  })
  await publish(town, ada, { title: 'A clip', images: [`${ada.id}/${'c'.repeat(32)}.webm`] })
  await town.sql(`insert into replies (thread_id, body, author_id) values ($1, 'Beautiful', $2)`, [
    post,
    ada.id,
  ])
  const page = await memberPage(await town.member())
  await page.route('**/storage/**/*.web?', (route) => route.fulfill({ status: 200, body: '' }))

  await page.goto('/')
  await card(page, 'Two photos').getByRole('button', { name: 'Comment' }).click()
  await expect(card(page, 'Two photos').getByText('Beautiful')).toBeVisible()
  await expect(page.locator('[data-pt-ready]').first()).toBeVisible()
  await expectAccessible(page)

  await page.getByRole('button', { name: 'See all' }).click()
  await expect(page.getByRole('tab', { name: 'Latest' })).toBeVisible()
  await expectAccessible(page)

  await page.locator('#threadList a', { hasText: 'Two photos' }).focus()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Two photos' })).toBeFocused()
  await expectAccessible(page)

  await page.getByRole('button', { name: 'View member profile' }).focus()
  await page.keyboard.press('Space')
  await expect(page.getByRole('dialog')).toContainText('Published posts')
  await expectAccessible(page)
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'View member profile' })).toBeFocused()
})

test('a comment with photos and an answer to an answer, on the post page', async ({
  town,
  memberPage,
  faults,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, { title: 'The drummers of 1998' })
  const [top] = await town.sql<{ id: string }>(
    `insert into replies (thread_id, body, author_id) values ($1, 'I remember them.', $2) returning id`,
    [post, ada.id],
  )
  await town.sql(
    `insert into replies (thread_id, parent_id, body, author_id) values ($1, $2, 'So do I.', $3)`,
    [post, top!.id, ada.id],
  )
  const page = await memberPage(bola)
  await page.goto(`/#post-${post}`)

  const answer = page.locator('.answers .comment', { hasText: 'So do I.' })
  await answer.getByRole('button', { name: 'Reply' }).click()
  const reply = page.getByLabel(`Your reply to ${ada.name}`)
  await expect(reply).toHaveValue('@Ada ')
  await reply.fill(' ')
  await page.locator('.answers').getByRole('button', { name: 'Reply', exact: true }).last().click()
  await expect(page.getByText('Write your reply first.')).toBeVisible()
  await reply.fill('@Ada who has a picture?')
  await expect(page.getByText('Write your reply first.')).toBeHidden()
  await page.locator('.answers').getByRole('button', { name: 'Reply', exact: true }).last().click()
  await expect(page.locator('.answers .comment', { hasText: 'who has a picture?' })).toBeVisible()
  await expect(page.getByRole('heading', { name: '3 comments' })).toBeVisible()

  const send = page.getByRole('button', { name: 'Post comment' })
  await send.click()
  await expect(page.getByText('Write something or add a photo.')).toBeVisible()
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 30 } })
  const photo = (name: string) => ({ name, mimeType: 'image/png', buffer: picture })
  await page.locator('#reply-photos').setInputFiles([photo('one.png'), photo('two.png')])
  await expect(page.locator('.thumb')).toHaveCount(2)
  await expect(page.getByText('Write something or add a photo.')).toBeHidden()

  const box = page.getByLabel('Add a comment')
  await box.fill('Here they are.')
  faults.expect(/status of 400/)
  const limit = `insert into app.member_limits (member_id, blocked, reason) values ($1, '{comments}', 'Insults.')`
  await town.sql(limit, [bola.id])
  await send.click()
  await expect(
    page.getByText('Your comment was not posted: Your account is restricted: Insults.'),
  ).toBeVisible()
  await expect(box).toHaveValue('Here they are.')

  await town.sql('delete from app.member_limits where member_id = $1', [bola.id])
  await send.click()
  const comment = page.locator('.comment', { hasText: 'Here they are.' })
  await expect(comment.getByText('2 photos / videos')).toBeVisible()
  await expect(box).toHaveValue('')
  await comment.getByRole('button', { name: 'Open photo 1' }).click()
  await expect(page.getByRole('dialog', { name: 'Photo' }).getByRole('img')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
})

test('a post is shared, reposted and seen, and only its author learns by how many', async ({
  town,
  memberPage,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const post = await publish(town, ada, { title: 'Stars over the rock' })
  const page = await memberPage(bola)
  await page.clock.install()
  await page.goto('/')
  const shown = card(page, 'Stars over the rock')
  await shown.getByRole('button', { name: 'Share' }).click()
  const link = `${town.siteUrl}/#post-${post}`
  const onX = `text=${encodeURIComponent('Stars over the rock · Tavro Arkelo')}&url=${encodeURIComponent(link)}`
  await expect(page.getByRole('link', { name: 'X ↗' })).toHaveAttribute(
    'href',
    new RegExp(`\\?${onX.replaceAll('.', '\\.')}$`),
  )
  await page.getByRole('button', { name: 'Close sharing' }).click()
  await expect(shown.getByRole('button', { name: 'Share' })).toBeFocused()

  await shown.locator('[data-social-repost]').click()
  await expect(said(page)).toHaveText('Reposted to Home with original credit')
  await expect(page.getByText(`↻ Reposted by ${bola.name}`)).toBeVisible()
  await shown.locator('[data-social-repost]').click()
  await expect(said(page)).toHaveText('Repost removed')
  await expect(page.getByText(`↻ Reposted by ${bola.name}`)).toHaveCount(0)

  // A page tells of the posts that it showed, ten seconds after the last.
  await expect
    .poll(async () => {
      await page.clock.fastForward(10_000)
      return town.sql('select from app.post_views where thread_id = $1 and member_id = $2', [post, bola.id])
    })
    .toHaveLength(1)
  const author = await memberPage(ada)
  await author.goto('/')
  await expect(card(author, 'Stars over the rock').locator('.social')).toHaveText('1 member views · only you')
  await expect(shown.locator('.social')).toHaveText('Follow')
})

test('a clip costs nothing before it is near, and then plays without a sound', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  await publish(town, ada, { title: 'The stream runs', images: [`${ada.id}/${'c'.repeat(32)}.webm`] })
  for (let i = 0; i < 6; i++)
    await publish(town, ada, { title: `News ${i}`, body: 'Line by line.\n'.repeat(6) })
  const page = await memberPage(await town.member())
  const asked: string[] = []
  await page.route('**/*.webm*', async (route) => {
    asked.push(route.request().url())
    await route.fulfill({ path: 'tests/journeys/files/clip.webm', contentType: 'video/webm' })
  })
  await page.goto('/')
  const clip = card(page, 'The stream runs').locator('video')
  await expect(clip).toBeAttached()
  await page.waitForTimeout(300)
  expect(asked).toEqual([])

  await clip.scrollIntoViewIfNeeded()
  const playing = () => clip.evaluate((video: HTMLVideoElement) => [video.paused, video.muted])
  await expect.poll(playing).toEqual([false, true])
  await card(page, 'The stream runs').getByRole('button', { name: 'Turn sound on' }).click()
  await expect.poll(playing).toEqual([false, false])

  // A new post arrives above: the clip goes on where it was.
  await untilHearing(page)
  await publish(town, ada, { title: 'Fresh bread' })
  await expect(card(page, 'Fresh bread')).toBeAttached()
  await expect.poll(playing).toEqual([false, false])
  await clip.click()
  await expect.poll(playing).toEqual([true, false])
})

test('a photo travels for who is about to see it, and finds its room kept', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  const name = `${'e'.repeat(24)}13330800`
  await publish(town, ada, { title: 'The new well', images: [`${ada.id}/${name}.webp`] })
  for (let i = 0; i < 6; i++)
    await publish(town, ada, { title: `News ${i}`, body: 'Line by line.\n'.repeat(6) })
  const page = await memberPage(await town.member())
  const asked: string[] = []
  await page.route(`**/${name}*`, async (route) => {
    asked.push(route.request().url().split('/').at(-1)!)
    await route.fulfill({
      body: '<svg xmlns="http://www.w3.org/2000/svg" width="600" height="800"/>',
      contentType: 'image/svg+xml',
    })
  })
  await page.goto('/')
  const photo = card(page, 'The new well').getByRole('img', { name: 'Photo 1 from Ada' })
  await expect(photo).toBeAttached()
  await page.waitForTimeout(300)
  expect(asked).toEqual([])
  const shape = () =>
    photo.evaluate((img: HTMLImageElement) => [img.offsetHeight / img.offsetWidth, img.naturalWidth])
  expect((await shape())[0]).toBeCloseTo(4 / 3, 1)

  await photo.scrollIntoViewIfNeeded()
  await expect.poll(shape).toEqual([expect.closeTo(4 / 3, 1), 600])
  expect(asked).toEqual([`${name}-800.webp`])
})

test('a clip that the device cannot play says so and offers the file', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  await publish(town, ada, { title: 'The old drum', images: [`${ada.id}/${'d'.repeat(32)}.webm`] })
  const page = await memberPage(await town.member())
  await page.route('**/*.webm*', (route) => route.fulfill({ body: 'unknown', contentType: 'video/webm' }))
  await page.goto('/')
  const post = card(page, 'The old drum')
  await post.scrollIntoViewIfNeeded()
  await expect(post.getByRole('link', { name: 'Open the file' })).toBeVisible()
  await expect(post.locator('video')).toBeHidden()
  await post.getByRole('heading', { name: 'The old drum' }).click()
  await expect(page.locator('#threadView').getByRole('link', { name: 'Open the file' })).toBeVisible()
})

test('back from a post, the member is where the reading stopped', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  for (let i = 0; i < 12; i++)
    await publish(town, ada, { title: `Letter ${i}`, body: 'Line by line.\n'.repeat(6) })
  const page = await memberPage(await town.member())
  await page.goto('/')
  const letter = card(page, 'Letter 3').getByRole('link', { name: 'Letter 3' })
  await letter.scrollIntoViewIfNeeded()
  const before = await letter.boundingBox()
  await letter.click()
  await expect(page.getByRole('heading', { name: 'Letter 3' })).toBeInViewport()
  await page.getByRole('button', { name: '← All posts' }).click()
  await expect(letter).toBeInViewport()
  await expect.poll(async () => Math.abs((await letter.boundingBox())!.y - before!.y)).toBeLessThan(3)
})

test('a post stays in its place in the list while it is liked or answered', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  // Once the yam is gone, the list shows what was searched for.
  for (const title of ['Yam', 'Plantain one', 'Plantain two', 'Plantain three'])
    await publish(town, ada, { title })
  const page = await memberPage(await town.member())
  await page.goto('/')
  await page.getByRole('button', { name: 'See all' }).click()
  await page.getByLabel('Search posts').fill('plantain')
  const plantains = page.locator('#threadList h3')
  const inOrder = ['Plantain three', 'Plantain two', 'Plantain one']

  await page.getByRole('tab', { name: 'Popular' }).click()
  await expect(plantains).toHaveText(inOrder)
  const last = page.locator('#threadList article', { hasText: 'Plantain one' })
  await last.locator('[data-feed-like]').click()
  await expect(last.locator('[data-feed-like]')).toHaveText('Liked · 1')
  await expect(plantains).toHaveText(inOrder)

  await page.getByRole('tab', { name: 'Need comments' }).click()
  await last.getByRole('button', { name: 'Comment' }).click()
  await last.getByPlaceholder('Write a comment…').fill('Keep one for me.')
  await last.getByRole('button', { name: 'Post comment' }).click()
  await expect(last.getByText('Comment posted.')).toBeVisible()
  await expect(plantains).toHaveText(inOrder)

  // The like shows before it has arrived.
  await expect(last.locator('[data-feed-like]')).toBeEnabled()
  await page.getByRole('tab', { name: 'Popular' }).click()
  await expect(plantains).toHaveText(['Plantain one', 'Plantain three', 'Plantain two'])
  await page.getByRole('tab', { name: 'Need comments' }).click()
  await expect(plantains).toHaveText(['Plantain three', 'Plantain two'])
})

test('the archive holds every update, comes as far as one reads, and can be searched', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  await town.sql(
    `insert into threads (title, body, author_id, created_at)
     select 'Harvest ' || n, 'Year ' || n, $1, now() - n * interval '40 days' from generate_series(1, 70) n`,
    [ada.id],
  )
  const page = await memberPage(await town.member())
  await page.goto('/#posts')
  await page.getByRole('tab', { name: 'Archive' }).click()
  const harvests = page.locator('#threadList h3', { hasText: 'Harvest' })
  await expect(harvests.first()).toHaveText('Harvest 1')
  expect(await harvests.count()).toBeLessThan(70)
  await expect(async () => {
    await page.mouse.wheel(0, 20_000)
    await expect(harvests.last()).toHaveText('Harvest 70', { timeout: 500 })
  }).toPass()
  await expect(harvests).toHaveCount(70)

  await page.getByLabel('Search posts').fill('year 66')
  await expect(harvests).toHaveText(['Harvest 66'])
  await harvests.click()
  await page.getByRole('button', { name: 'View member profile' }).click()
  await expect(page.getByRole('heading', { name: 'Published posts · 70' })).toBeVisible()
})

test('under a lively post the latest comments come first, and all when asked for', async ({ town, page }) => {
  const ada = await town.member()
  const post = await publish(town, ada, { title: 'Who won?' })
  await town.sql(
    `insert into replies (thread_id, author_id, body, created_at)
     select $1, $2, 'Guess ' || n, now() - n * interval '1 minute' from generate_series(1, 130) n`,
    [post, ada.id],
  )
  await page.goto(`/#post-${post}`)
  await expect(page.getByRole('heading', { name: '130 comments' })).toBeVisible()
  await expect(page.locator('#threadView .comment')).toHaveCount(100)
  await page.getByRole('button', { name: 'Show earlier comments' }).click()
  await expect(page.locator('#threadView .comment')).toHaveCount(130)
  await expect(page.getByRole('button', { name: 'Show earlier comments' })).toHaveCount(0)
})

test('a comment begun under a post is gone for the next member on the same phone', async ({
  town,
  memberPage,
}) => {
  const post = await publish(town, await town.member(), { title: 'Who has a ladder?' })
  const page = await memberPage(await town.member())
  await page.goto(`/#post-${post}`)
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 30 } })
  await page.locator('#reply-photos').setInputFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture })
  await expect(page.locator('.thumb')).toBeVisible()
  await page.getByLabel('Add a comment').fill('Mine is at home.')

  const next = await (await town.member()).signIn()
  await page.evaluate(async ({ access_token, refresh_token }) => {
    const { auth } = window.TavroCommunity.client!
    await auth.signOut({ scope: 'local' })
    await auth.setSession({ access_token, refresh_token })
  }, next)
  await expect(page.getByLabel('Add a comment')).toHaveValue('')
  await expect(page.locator('.thumb')).toHaveCount(0)
})

test('a comment that arrives after its writer has signed out does not show to the next member', async ({
  town,
  memberPage,
}) => {
  await town.sql(`insert into blocked_words values ('ghost road') on conflict do nothing`)
  const post = await publish(town, await town.member(), { title: 'Which way home?' })
  const page = await memberPage(await town.member())
  await page.goto(`/#post-${post}`)
  let arrive = () => {}
  const hasSignedOut = new Promise<void>((resolve) => (arrive = resolve))
  await page.route(
    '**/rest/v1/replies*',
    async (route) => {
      const response = await route.fetch()
      await hasSignedOut
      await route.fulfill({ response })
    },
    { times: 1 },
  )
  const box = page.getByLabel('Add a comment')
  const said = page.locator('.comment .text')
  const say = async (words: string) => {
    await box.fill(words)
    await page.getByRole('button', { name: 'Post comment' }).click()
  }
  await say('Take the ghost road.')
  const next = await (await town.member()).signIn()
  await page.evaluate(async ({ access_token, refresh_token }) => {
    const { auth } = window.TavroCommunity.client!
    await auth.signOut({ scope: 'local' })
    await auth.setSession({ access_token, refresh_token })
  }, next)
  await expect(box).toHaveValue('')
  await say('Past the market.')
  await expect(said).toHaveText(['Past the market.'])
  // The next reading would take it away again.
  const shown = page.evaluate(
    () =>
      new Promise<string[]>((tell) => {
        const seen = new Set<string>()
        new MutationObserver(() => {
          for (const { innerText } of document.querySelectorAll<HTMLElement>('.comment .text'))
            seen.add(innerText)
          if (seen.has('Then left.')) tell([...seen])
        }).observe(document.body, { childList: true, subtree: true })
      }),
  )
  const answer = page.waitForResponse('**/rest/v1/replies*')
  arrive()
  await (await answer).finished()
  await say('Then left.')
  expect(await shown).toEqual(['Past the market.', 'Then left.'])
})

test('an approved or pinned post takes its place in the open list', async ({ town, memberPage }) => {
  const ada = await town.member()
  await publish(town, ada, { title: 'Rain on Monday' })
  const waiting = await publish(town, ada, { title: 'Rain on Tuesday', status: 'held' })
  await publish(town, ada, { title: 'Rain on Wednesday' })
  const page = await memberPage(await town.member())
  await page.goto('/')
  await page.getByRole('button', { name: 'See all' }).click()
  await page.getByLabel('Search posts').fill('rain on')
  const titles = page.locator('#threadList h3')
  await expect(titles).toHaveText(['Rain on Wednesday', 'Rain on Monday'])
  await untilHearing(page)
  await town.sql(`update threads set status = 'visible' where id = $1`, [waiting])
  await expect(titles).toHaveText(['Rain on Wednesday', 'Rain on Tuesday', 'Rain on Monday'])
})

test('posts that could not load come by themselves once the line is back', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_INTERNET_DISCONNECTED/)
  const page = await memberPage(await town.member())
  await page.goto('/#business')
  await page.waitForFunction(() => window.TavroCommunity.isRegistered())
  await page.context().setOffline(true)
  await page.evaluate(() => {
    location.hash = '#posts'
  })
  const missing = page.getByText('The posts could not load.')
  await expect(missing).toBeVisible()
  await page.context().setOffline(false)
  await expect(missing).toBeHidden()
})

test('without an answer the directory says so, shows whom it knows, and fills once the line is back', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/Failed to load resource/)
  const [ada, bola] = [await town.member({ surname: 'Ajanaku' }), await town.member({ surname: 'Balogun' })]
  await publish(town, ada, { title: 'The yams are ripe' })
  const page = await memberPage(bola)
  await page.route('**/rpc/tav_members', (route) => route.abort())
  await page.goto('/')
  await card(page, 'The yams are ripe').locator('[data-member-profile]').first().click()
  await page.getByRole('button', { name: '← Members' }).click()
  const sheet = page.getByRole('dialog', { name: 'Member profiles' })
  await expect(sheet.getByRole('status').first()).toHaveText('Check your connection and try again.')
  await sheet.getByLabel('Find a member').fill(ada.name)
  await expect(sheet.locator('.mb-row')).toHaveText([new RegExp(ada.name)])
  await page.unrouteAll()
  await expect(sheet.getByRole('status').first()).toHaveText(/^\d+ members$/)
})

test('others find the feed’s controls by their names', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  const bola = await town.member({ firstName: 'Bola' })
  const post = await publish(town, bola, { title: 'Drums at dusk' })
  const [first] = await town.sql<{ id: string }>(
    `insert into replies (thread_id, author_id, body) select $1, $2, 'Say ' || n from generate_series(1, 5) n returning id`,
    [post, ada.id],
  )
  const [answer] = await town.sql<{ id: string }>(
    `insert into replies (thread_id, author_id, body, parent_id) values ($1, $2, 'Yes', $3) returning id`,
    [post, bola.id, first!.id],
  )
  const page = await memberPage(bola)
  const controls = (names: string[]) =>
    page.evaluate((names) => names.filter((name) => !document.querySelector(name)), names)

  await page.goto('/')
  await card(page, 'Drums at dusk').getByRole('button', { name: 'Comment' }).click()
  await page.locator(`[data-feed-reply="${post}"][data-comment="${answer!.id}"]`).click()
  const onCard = ['more-comments', 'cancel-reply', 'comment-form'].map(
    (name) => `[data-feed-${name}="${post}"]`,
  )
  expect(await controls(onCard)).toEqual([])

  await page.goto(`/#post-${post}`)
  await page.locator(`[data-reply-to="${first!.id}"][data-reply-name="Bola"]`).click()
  await page.locator('#reply-photos').setInputFiles('tests/journeys/files/portrait.jpg')
  await expect(page.locator('#reply-thumbs [data-i="0"]')).toBeVisible()
  await page.getByRole('button', { name: 'Edit post' }).click()
  const onPage = [
    '[data-reply-cancel]',
    '#replyErr',
    '#submitReply',
    `form[data-id="${post}"] [data-edit-close]`,
  ]
  expect(await controls(onPage)).toEqual([])
})

test('a post that holds nothing but a link shows it', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  const link = `https://news.example/${ada.id}`
  await publish(town, ada, { body: link })
  const page = await memberPage(ada)
  await page.goto('/')
  await expect(card(page, link)).toBeVisible()
})

test('a place of one very long word stays on the screen', async ({ town, memberPage }) => {
  const ada = await town.member({ firstName: 'Ada' })
  const post = await publish(town, ada, { body: `Good morning.\n\n📍 ${'Arkelo'.repeat(20)}` })
  const page = await memberPage(ada)
  await page.setViewportSize({ width: 320, height: 640 })
  await page.goto(`/#post-${post}`)
  await expect(page.getByRole('link', { name: 'View map' })).toBeVisible()
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)
})

test('videos that a text links to play on the post page', async ({ town, page }) => {
  const ada = await town.member({ firstName: 'Ada' })
  const body = 'https://youtu.be/abcdefghijk https://youtu.be/abcdefghijk https://films.example/rain.mp4'
  const post = await publish(town, ada, { title: 'Two films', body })
  await page.goto(`/#post-${post}`)
  await expect(page.locator('iframe[title="Daily Update video"]')).toHaveCount(1)
  const film = page.locator('video[aria-label="Daily Update video"]')
  await expect
    .poll(() => film.evaluate((video: HTMLVideoElement) => video.currentSrc))
    .toBe('https://films.example/rain.mp4')
})

test('who deletes is asked first; then the post is gone everywhere, with its comments and pictures', async ({
  town,
  memberPage,
  faults,
}) => {
  const [ada, bola] = [await town.member({ firstName: 'Ada' }), await town.member({ firstName: 'Bola' })]
  const [author, guest] = [await memberPage(ada), await memberPage(bola)]
  await Promise.all([author.goto('/'), guest.goto('/')])
  await Promise.all([author, guest].map(untilHearing))
  const upload = (page: Page, { id }: Member) =>
    page.evaluate(
      async (path) => {
        const photo = new Blob(['photo'], { type: 'image/jpeg' })
        await window.TavroCommunity.client!.storage.from('photos').upload(path, photo)
        return path
      },
      `${id}/${'d'.repeat(32)}.jpg`,
    )
  const files = [await upload(author, ada), await upload(guest, bola)]
  const post = await publish(town, ada, { title: 'Lost and found', images: [files[0]!] })
  await town.sql(`insert into replies (thread_id, body, images, author_id) values ($1, 'My hat!', $2, $3)`, [
    post,
    [files[1]],
    bola.id,
  ])
  const comment = await town.sql<{ id: string }>(
    `insert into replies (thread_id, body, author_id) values ($1, 'Not mine.', $2) returning id`,
    [post, bola.id],
  )
  await expect(card(guest, 'Lost and found').getByRole('button', { name: 'Comment · 2' })).toBeVisible()

  await card(guest, 'Lost and found').getByRole('link', { name: 'Lost and found' }).click()
  await guest.locator(`#c-${comment[0]!.id}`).getByRole('button', { name: 'Delete' }).click()
  await guest.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(said(guest)).toHaveText('Comment deleted')
  await expect(guest.getByText('Not mine.')).toHaveCount(0)

  // The page holds the latest comments alone.
  await town.sql(
    `insert into replies (thread_id, body, author_id) select $1, 'Not mine either.', $2 from generate_series(1, 120)`,
    [post, bola.id],
  )
  // The line breaks just when the post is gone and its pictures are to follow.
  faults.expect(/ERR_FAILED .*photos/)
  await author.route('**/storage/v1/object/photos', (route) => route.abort(), { times: 1 })
  await card(author, 'Lost and found').getByRole('button', { name: 'Delete post' }).click()
  const question = author.getByRole('alertdialog')
  await question.getByRole('button', { name: 'Keep it' }).click()
  await author.getByRole('button', { name: 'Delete post' }).click()
  await question.getByRole('button', { name: 'Delete post' }).click()
  await expect(said(author)).toHaveText('Post deleted')
  await expect(card(author, 'Lost and found')).toHaveCount(0)
  await expect(guest.getByRole('heading', { name: 'This post was removed' })).toBeVisible()
  expect(await town.sql('select from replies where thread_id = $1', [post])).toEqual([])
  await expect.poll(() => town.sql('select from storage.objects where name = any ($1)', [files])).toEqual([])
})

test('a moderator whose right has ended pins nothing', async ({ town, memberPage }) => {
  const moderator = await town.member({ moderator: true })
  const ada = await town.member()
  await publish(town, ada, { title: 'Meeting on Saturday' })
  await publish(town, ada, { title: 'Rain on Sunday' })
  const page = await memberPage(moderator)
  await page.goto('/')
  const shown = card(page, 'Meeting on Saturday')
  const choose = async (tool: string) => {
    await shown.getByLabel('Post options').click()
    await shown.getByRole('button', { name: tool }).click()
  }
  await choose('Pin post')
  await expect(said(page)).toHaveText('Post pinned to the top')
  const other = await memberPage(ada)
  await other.goto('/')
  for (const reader of [page, other]) {
    await expect(reader.locator('[data-feed-post]').first()).toContainText('Meeting on Saturday')
  }
  // The page has not heard of it yet.
  await page.route('**/rest/v1/admins*', (route) => route.fulfill({ json: [{ user_id: moderator.id }] }))
  await town.sql('delete from admins where user_id = $1', [moderator.id])
  await choose('Unpin post')
  await expect(said(page)).toHaveText('Could not change the pin.')
  await expect(shown).toContainText('· Pinned')
})

test('an emoji goes to where the caret is, and the picker follows the text box', async ({
  town,
  memberPage,
}) => {
  const ada = await town.member({ firstName: 'Ada' })
  const post = await publish(town, ada, { title: 'Good morning' })
  const page = await memberPage(ada)
  await page.goto(`/#post-${post}`)
  const box = page.getByLabel('Add a comment')
  await box.fill('Rain today')
  await page.keyboard.press('ArrowLeft')
  await page.getByRole('button', { name: 'Add an emoji' }).click()
  const picker = page.getByRole('dialog', { name: 'Emoji picker' })
  await picker.getByRole('tab', { name: 'Arkelo' }).click()
  await picker.getByRole('button', { name: '🌧️' }).click()
  await picker.getByRole('button', { name: '🌿' }).click()
  await expect(box).toHaveValue('Rain toda🌧️🌿y')
  await box.fill('x'.repeat(2999))
  await picker.getByRole('button', { name: '🌿' }).click()
  await expect(box).toHaveValue('x'.repeat(2999))
  await page.keyboard.press('Escape')
  await expect(picker).toBeHidden()
  await page.getByRole('button', { name: 'Post comment' }).click()
  await expect(page.locator('.comment')).toContainText('xxx')
})
