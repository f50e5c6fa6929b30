import { expect, test } from '../support/town.ts'

test('a visitor and a member reach the home page', async ({ town, page, memberPage }) => {
  await page.goto('/')
  await expect(page).toHaveTitle(/Tavro Arkelo/)

  const ada = await memberPage(await town.member({ firstName: 'Ada' }))
  await ada.goto('/')
  await expect(ada).toHaveTitle(/Tavro Arkelo/)
})
