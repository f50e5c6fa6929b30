import { readdirSync, readFileSync } from 'node:fs'
import { fetchedCode } from '../support/fetched-code.ts'
import { gate } from '../support/gate.ts'
import { askForCode, codeFor } from '../support/sign-in.ts'
import { expect, test } from '../support/town.ts'

test('a visitor and a member reach the home page', async ({ town, page, memberPage }) => {
  await page.goto('/')
  await expect(page).toHaveTitle(/Tavro Arkelo/)
  // Features refine the shared styles.
  expect(await page.evaluate(() => document.styleSheets[0]?.href)).toContain('/site-')

  const ada = await memberPage(await town.member({ firstName: 'Ada' }))
  await ada.goto('/')
  await expect(ada).toHaveTitle(/Tavro Arkelo/)
})

test('the pages that run no code can be read', async ({ page, faults }) => {
  await page.goto('/about/')
  await expect(page.getByRole('heading', { name: 'About Tavro Arkelo' })).toBeVisible()
  faults.expect(/status of 404 .*\/moved\)$/)
  await page.goto('/moved')
  await expect(page.getByRole('heading', { name: 'There is no such page' })).toBeVisible()
  await page.getByRole('link', { name: 'Go to Tavro Arkelo' }).click()
  await expect(page.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
})

/** The code that features bring when a member asks for it. */
const waitsToBeAsked = readdirSync('src', { recursive: true, encoding: 'utf8' })
  .filter((name) => name.endsWith('about.ts'))
  .map((name) => readFileSync(`src/${name}`, 'utf8'))
  .filter((about) => !about.includes('ahead: true'))
  .flatMap((about) => /\bload: \(\) => import\('\.\/([\w-]+)'\)/.exec(about)?.[1] ?? [])
  // What listens for calls brings a shared piece of the same name.
  .filter((name) => name !== 'room')

test('the home page brings its own code alone; what is tapped before its code has come still opens', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await town.member())
  await page.goto('/')
  await expect(page.getByRole('heading', { name: 'Latest posts' })).toBeVisible()
  // What comes after the first sight has come.
  await page.waitForFunction(() => window.TavroSearch && window.TavroMembers)
  await page.waitForLoadState('networkidle')
  const own = await fetchedCode(page)
  expect(own).toContain('feed')
  expect(own.filter((name) => waitsToBeAsked.includes(name))).toEqual([])

  const code = gate()
  await page.route('**/assets/later-*.js', async (route) => {
    await code.opened
    await route.continue()
  })
  await page.reload()
  await page.evaluate(() => location.assign('#privacy'))
  await expect(page.getByText('Loading…')).toBeVisible()
  code.open()
  await expect(page.getByRole('heading', { name: 'Privacy & Community Rules' })).toBeVisible()
})

test('a page hears all news through six channels, and a visitor who signs in joins those of members', async ({
  page,
  town,
}) => {
  const joined: string[] = []
  page.on('websocket', (socket) =>
    socket.on('framesent', ({ payload }) => {
      const [, , topic, event] = JSON.parse(String(payload))
      if (event === 'phx_join') joined.push(topic.replace('realtime:', ''))
    }),
  )
  await page.goto('/')
  await expect.poll(() => joined).toEqual(['forum', 'challenges'])
  joined.length = 0
  const { email } = await town.member()
  await page.getByRole('button', { name: 'Join Tavro Arkelo' }).click()
  await askForCode(page, email)
  await page.getByLabel('Sign-in code from the email').fill(await codeFor(town, email))
  await page.keyboard.press('Enter')
  await expect.poll(() => joined).toEqual(['forum', 'challenges', 'chat', 'ads', 'live', 'safety'])
})
