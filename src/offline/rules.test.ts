import { expect, it } from 'vitest'
import { heldStill, mustShowPushes, noticeOf, routeOf, storeKey } from './rules'

const site = 'https://arkelo.example'

it.each([
  ['GET', '/', 'network first'],
  ['GET', '/?ref=0123', 'network first'],
  ['GET', '/config.js', 'network first'],
  ['GET', '/assets/index-D1.js', 'store first'],
  ['GET', '/art/hills.SVG', 'store first'],
  ['GET', '/notes.md', 'network'],
  ['POST', '/', 'network'],
  ['GET', 'https://backend.example/rest/v1/threads', 'network'],
])('%s %s: %s', (method, address, route) => {
  expect(routeOf({ method, url: new URL(address, site).href }, site)).toBe(route)
})

it('keeps codes and invitations out of the store', () => {
  expect(storeKey(`${site}/?ref=0123#post-1`)).toBe(`${site}/`)
})

it('renews what the device holds when a new version comes, and nothing else', () => {
  const held = ['/', '/assets/games-B6uMI4Lw.js', '/assets/two-step-_1x-FJM6.css']
  const files = ['/assets/games-AAAAAAAA.js', '/assets/two-step-BBBBBBBB.css', '/assets/ludo-CCCCCCCC.js']
  expect(heldStill(held, files)).toEqual(files.slice(0, 2))
})

it.each([
  [
    'Rain today',
    { title: 'Tavro Arkelo', body: 'Rain today', tag: 'tavro', renotify: false, data: { url: '/' } },
  ],
  [undefined, { title: 'Tavro Arkelo', body: '', tag: 'tavro' }],
  [
    '{"title":"Ada","tag":"chat-1","url":"/#groups"}',
    { title: 'Ada', tag: 'chat-1', renotify: true, data: { url: '/#groups' } },
  ],
  ['7', { body: '7' }],
])('a push of %s becomes a notice', (data, notice) => expect(noticeOf(data)).toMatchObject(notice))

it.each([
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_1 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.1 Mobile/15E148 Safari/604.1',
    true,
  ],
  [
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_1 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) CriOS/131.0 Mobile/15E148 Safari/604.1',
    true,
  ],
  [
    'Mozilla/5.0 (Linux; Android 10; K) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/131.0.0.0 Mobile Safari/537.36',
    false,
  ],
  ['Mozilla/5.0 (X11; Linux x86_64; rv:128.0) Gecko/20100101 Firefox/128.0', false],
])('%s must show every push: %s', (browser, must) => expect(mustShowPushes(browser)).toBe(must))
