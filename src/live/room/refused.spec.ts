import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { planClass, plays } from '../../../tests/support/live-class.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('a room service that refuses is asked once for each try, and the class goes on when it is back', async ({
  town,
  browser,
  memberPage,
  signIn,
  faults,
}) => {
  faults.expect(/WebSocket|Failed to load|livekit|signal|abort/i)
  let status = 401
  const service = createServer((_, response) =>
    response.writeHead(status, { 'access-control-allow-origin': '*' }).end('not now'),
  )
  await new Promise<void>((done) => void service.listen(0, '127.0.0.1', done))
  const { port } = service.address() as AddressInfo

  const [host, guest] = [await town.member(), await town.member()]
  const id = await planClass(town, host, [guest])
  const teacher = await memberPage(host)
  await teacher.goto(`/#live-${id}`)
  await teacher.getByRole('button', { name: 'Go live · Camera & mic' }).click()
  await plays(teacher, '.lr-main')
  // The page's own rules know this service's address only where it is the town's.
  const context = await browser.newContext({ bypassCSP: true })
  await faults.watch(context)
  const page = await context.newPage()
  await signIn(page, guest)
  let passes = 0
  await page.route('**/functions/v1/tavro-live', async (route) => {
    if (route.request().postDataJSON()?.action !== 'join') return route.continue()
    passes++
    const response = await route.fetch()
    const pass = await response.json()
    if (status === 200) return route.fulfill({ response })
    return route.fulfill({ response, json: { ...pass, url: `ws://127.0.0.1:${port}` } })
  })

  await page.goto(`${town.siteUrl}/#live-${id}`)
  const again = page.getByRole('button', { name: 'Try again' })
  const refused = page.locator('.lr-over', {
    hasText: 'The connection could not be made. Try again in a moment.',
  })
  await expect(refused).toBeVisible()
  expect(passes).toBe(1)
  status = 503
  await again.click()
  await expect.poll(() => passes).toBe(2)
  await expect(refused).toBeVisible()
  service.close()
  service.closeAllConnections()
  await again.click()
  await expect.poll(() => passes).toBe(3)
  await expect(refused).toBeVisible()
  await page.waitForTimeout(1000)
  expect(passes).toBe(3)

  status = 200
  await again.click()
  await plays(page, '.lr-main')
  expect(passes).toBe(4)
  await context.close()
})
