import { expect, test } from 'vitest'
import { isAppleDevice } from '../../lib/device'
import { bytesOfKey, failureOf, keyOfBytes, type Situation, textFor } from './rules'

const ready: Situation = {
  isKnown: true,
  isNative: false,
  isApple: false,
  isInstalled: false,
  isSupported: true,
  permission: 'default',
  isOn: false,
}

test.each<[string, Partial<Situation>, ReturnType<typeof textFor>]>([
  ['nobody who could have notices', { isKnown: false, isNative: true }, null],
  ['the Android app', { isNative: true, isSupported: false }, 'native'],
  ['an iPhone in the browser, although it knows pushes', { isApple: true }, 'apple'],
  ['an iPhone with the site on its home screen', { isApple: true, isInstalled: true }, 'off'],
  ['an old browser', { isSupported: false }, 'unsupported'],
  ['a member who said no, although a subscription is left', { permission: 'denied', isOn: true }, 'blocked'],
  ['a device that is switched on', { permission: 'granted', isOn: true }, 'on'],
])('%s', (_, situation, text) => {
  expect(textFor({ ...ready, ...situation })).toBe(text)
})

test.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 17_4 like Mac OS X)', 'iPhone', 5, true],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 5, true],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'MacIntel', 0, false],
  ['Mozilla/5.0 (Linux; Android 14)', 'Linux armv8l', 5, false],
])('%s with %s and %i fingers is from Apple: %s', (userAgent, platform, maxTouchPoints, isApple) => {
  expect(isAppleDevice({ userAgent, platform, maxTouchPoints })).toBe(isApple)
})

test('a key is the same after its way through the browser', () => {
  const key = 'BCzmBpeGxjZ0I_dQ_2SC6g-lQC1EEa1RGV_w2zq3qFKw5NcdhQ1b3_3sv8IlJC1HYbeLBRBnkZ15cvq4Z_PDvKk'
  const bytes = bytesOfKey(key)
  expect([bytes.length, keyOfBytes(bytes.buffer)]).toEqual([65, key])
})

test('a failure names its step, and what the backend says to members stays as it is', () => {
  const timeout = Object.assign(new Error('timeout'), { name: 'TimeoutError' })
  expect(failureOf('subscribe', timeout, false)).toBe(
    "The browser's notification service didn't answer. Please try again. (Step: subscribe, no answer)",
  )
  expect(failureOf('subscribe', timeout, true)).toMatch(/^Apple didn't answer/)
  expect(failureOf('save', new TypeError('Failed to fetch'), false)).toBe(
    "Tavro couldn't save this device. Please try again. (Step: save, TypeError: Failed to fetch)",
  )
  const refused = Object.assign(new Error('Finish your profile first.'), { code: 'P0001' })
  expect(failureOf('save', refused, false)).toBe(refused.message)
})
