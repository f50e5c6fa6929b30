import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible.ts'
import { shot } from '../../../tests/support/shot.ts'
import { expect, test } from '../../../tests/support/town.ts'

test('two members with the same surname find each other, and learn names only when both agree', async ({
  town,
  memberPage,
}) => {
  await town.sql('delete from family_profiles')
  const [ada, bola] = [
    await town.member({ firstName: 'Adaeze' }),
    await town.member({ firstName: 'Bolatito' }),
  ]
  const open = async (page: Page) => {
    await page.goto('/')
    await page.getByRole('button', { name: 'Open categories' }).click()
    await page.getByRole('button', { name: 'Vedor Family' }).first().click()
    await expect(page.getByRole('heading', { name: 'My family identity' })).toBeVisible()
  }
  const [one, other] = [await memberPage(ada), await memberPage(bola)]
  await open(other)
  await other.getByLabel('Family surname').fill('Adéyẹmọ')
  await other.getByLabel(/Allow other consenting members/).check()
  await expectAccessible(other, '#familyView')
  await shot(other, 'family-identity')
  // What is typed while the answer is on its way stays.
  const type = () => other.getByLabel('Family Oríkì').fill('Àdìsá')
  await other.route('**/family_profiles?*', (route) => type().then(() => route.continue()), { times: 1 })
  await other.getByRole('button', { name: 'Save family identity' }).click()
  await expect(other.getByText('Family identity saved.')).toBeVisible()
  await expect(other.getByLabel('Family Oríkì')).toHaveValue('Àdìsá')

  await open(one)
  await one.getByLabel('Family surname').fill('Adeyemo')
  await one.getByRole('button', { name: 'Find my relatives →' }).click()
  await expect(one.getByText('Turn on “Allow other members to discover me”')).toBeVisible()
  await one.getByRole('button', { name: 'My identity' }).click()
  await one.getByLabel(/Allow other consenting members/).check()
  await one.getByRole('button', { name: 'Find my relatives →' }).click()
  await expect(one.getByText('Location private · shared-information score 100/100')).toBeVisible()
  await shot(one, 'family-matches')
  await one.getByRole('button', { name: 'Connect', exact: true }).click()
  await expect(one.getByText('Family connection request sent.')).toBeVisible()
  await one.getByRole('button', { name: 'Requests' }).click()
  await expect(one.getByText('waiting for a reply…')).toBeVisible()
  await expect(one.getByText('Bolatito')).toHaveCount(0)

  // What the other is typing stays while the request arrives.
  await other.getByLabel("Grandfather's name", { exact: true }).fill('Ojo')
  await other.getByRole('button', { name: 'Requests (1)' }).click()
  await expect(other.getByText('wants to connect as family')).toBeVisible()
  await shot(other, 'family-request')
  await other.getByRole('button', { name: 'Accept' }).click()
  await expect(other.getByText('You are now connected.')).toBeVisible()
  await expect(other.getByRole('button', { name: 'My family (1)' })).toBeVisible()
  await shot(other, 'family-tree')
  await expectAccessible(other, '#familyView')
  await other.getByRole('button', { name: 'My identity' }).click()
  await expect(other.getByLabel("Grandfather's name", { exact: true })).toHaveValue('Ojo')

  await one.getByRole('button', { name: 'My family (1)' }).click()
  await expect(one.getByText('Bolatito O.').first()).toBeVisible()
  one.on('dialog', (dialog) => dialog.accept())
  await one.getByRole('button', { name: 'Remove' }).click()
  await expect(one.getByText('No confirmed family yet.')).toBeVisible()
  await expect(other.getByRole('button', { name: 'My family', exact: true })).toBeVisible()

  // Nothing of it stays for the next one at this screen.
  await other.getByRole('button', { name: 'Open categories' }).click()
  await other.getByRole('button', { name: 'Sign out' }).last().click()
  await expect(other.getByRole('button', { name: 'Join Tavro Arkelo' })).toBeVisible()
  await expect(other.locator('#familyView')).toBeEmpty()
})
