/*
 * Writes posts with `postOf`, reads them back with `introductionOf` and keeps one for each author.
 */
import { expect, test } from 'vitest'
import { postWith } from '../../../tests/support/post-row.ts'
import { introductionOf, NEW, newestOfEach, postOf } from './rules'

test('the network knows everybody once, by the newest introduction that counts', () => {
  const introduce = (more: object) => postWith(postOf({ ...NEW, intro: 'Hi', ...more }))
  const posts = [
    introduce({ profession: 'Wizard' }),
    introduce({ profession: 'Lawyer', location: ' Kuve ', intro: 'One\nAbout me:\nTwo' }),
    introduce({ profession: 'Doctor' }),
  ]
  // Wizard is no known profession and drops out, Lawyer stands before Doctor and wins, and its
  // text ends at the repeated heading.
  const people = newestOfEach(posts.flatMap((one) => introductionOf(one) ?? []))
  expect(people).toEqual([
    expect.objectContaining({ profession: 'Lawyer', location: 'Kuve', experience: '', about: 'One' }),
  ])
})
