/*
 * Takes three members through the network, each in a page of their own: a plain one who is turned
 * away, a moderator who publishes an introduction, and a second moderator who finds it and asks
 * for a chat. The steps build on one another, since the last member counts what the one before has
 * published.
 */
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { untilHearing } from '../../../tests/support/hearing.ts'
import { publish } from '../../../tests/support/posts.ts'
import { said } from '../../../tests/support/said.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('moderators introduce themselves to each other, and others read only that it is theirs', async ({
  town,
  memberPage,
}) => {
  // The "1 professional found" further down holds only if no introduction is left from an earlier
  // run.
  await town.sql(`delete from threads where title like '[Professional Network]%'`)
  const plain = await town.member({ firstName: 'Kolapo' })
  const [kola, laraba, morayo] = [
    await memberPage(plain),
    await memberPage(await town.member({ firstName: 'Laraba', moderator: true })),
    await memberPage(await town.member({ firstName: 'Morayo', moderator: true })),
  ]
  await kola.goto('/#professional-network')
  const section = kola.locator('main')
  await expect(section.getByText('This section is for moderators.')).toBeVisible()
  await expect(section.getByRole('button', { name: 'Back to home' })).toBeVisible()
  await expect(section.getByRole('heading', { name: 'Arkelo Professional Network' })).toHaveCount(0)

  await laraba.goto('/#professional-network')
  await laraba.getByRole('button', { name: 'Join the network' }).click()
  await laraba.getByLabel('My profession or field of interest').selectOption('Engineer')
  const about = laraba.getByLabel('How can you help, or what help do you need?')
  await about.fill('I build bridges.')
  // Somebody else's post leaves what is being written alone.
  await untilHearing(laraba)
  await publish(town, plain, '[Professional Network] Nobody')
  // The check below means something only once the foreign post has reached this page. Before that,
  // the typed text could not have been lost.
  await laraba.waitForFunction(() =>
    window.TavroCommunity.socialPosts.some(({ title }) => title.endsWith('Nobody')),
  )
  await expect(about).toHaveValue('I build bridges.')
  await expectAccessible(laraba, '#professionalView')
  // It is said for three seconds, so the page itself looks out for it.
  const isReady = laraba.waitForFunction(() =>
    document.querySelector('#professionalView')?.textContent?.includes('Your introduction is ready.'),
  )
  await laraba.getByRole('button', { name: 'Review and publish introduction' }).click()
  // The watcher was started before the click but is awaited here. Awaiting it before the click
  // would wait for a text that only the click brings.
  await isReady
  // This expectation is retried until the text is gone, so no fixed pause is needed.
  await expect(laraba.getByText('Your introduction is ready.')).toHaveCount(0)
  await laraba.getByRole('button', { name: 'Publish post' }).click()
  await expect(said(laraba)).toHaveText('Post published')
  await laraba.goto('/#professional-network')
  await expect(laraba.getByRole('button', { name: 'My introduction' })).toBeVisible()
  await expect(laraba.getByText('Your introduction is ready.')).toHaveCount(0)

  await morayo.goto('/#professional-network')
  await expect(morayo.getByText('1 professional found')).toBeVisible()
  await expect(morayo.getByRole('article')).toContainText('I build bridges.')
  await expectAccessible(morayo, '#professionalView')
  await shot(morayo, 'professional')
  await morayo.getByLabel('Show me').selectOption('Graduates seeking guidance')
  await expect(morayo.getByText('0 graduates found')).toBeVisible()
  // The search stands on graduates, where no card is shown. This button sets the role back to
  // mentor, which brings back the card with "Request mentorship".
  await morayo.getByRole('button', { name: 'Find a professional' }).click()
  await morayo.getByRole('button', { name: 'Request mentorship' }).click()
  await expect(morayo).toHaveURL(/#tav-chat-direct-/)
})
