import { expect, it } from 'vitest'
import { codeNamedIn, isWhatWasAsked } from '../lib/served'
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
  const request = { method, url: new URL(address, site).href, cache: 'default' } as const
  expect(routeOf(request, site)).toBe(route)
  expect(routeOf({ ...request, cache: 'no-store' }, site)).toBe('network')
})

it.each([
  ['/assets/index-D1.js', 'text/html; charset=utf-8', false],
  ['/assets/index-D1.js', 'text/javascript', true],
  ['/icon-192.png', 'text/html', false],
  ['/manifest.webmanifest', null, true],
  ['/', 'text/html', true],
  ['/about/', 'text/html', true],
  ['/nowhere', 'text/html', true],
])('%s as %s is what was asked for: %s', (path, type, isIt) => {
  expect(isWhatWasAsked(path, type)).toBe(isIt)
})

it('knows the code without which a page stays empty', () => {
  const page =
    '<link href="/assets/site-C2zI0LPJ.css"><script src="/assets/index-q_u3-qLN.js"></script><a href="/about/">'
  expect(codeNamedIn(page)).toEqual(['/assets/site-C2zI0LPJ.css', '/assets/index-q_u3-qLN.js'])
})

it('keeps codes and invitations out of the store', () => {
  expect(storeKey(`${site}/?ref=0123#post-1`)).toBe('/')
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
