import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { expectAccessible } from '../../../tests/support/accessible'
import { sheets } from '../../../tests/support/sheets'
import { shot } from '../../../tests/support/shot'
import { expect, type JourneyTown, loseAnswers, type Member, test } from '../../../tests/support/town'

const openTill = async (page: Page, heading = '1. Choose items') => {
  await page.goto('/')
  await page.evaluate(() => window.TavroCommunity.openSaleApp())
  await expect(page.getByRole('heading', { name: heading })).toBeVisible()
}

/** A shop with ten lamps at ₦4,200. */
async function keeper(town: JourneyTown, firstName: string): Promise<Member & { lamp: string }> {
  const member = await town.member({ firstName })
  const lamp = crypto.randomUUID()
  await town.as(member, `select tav_pos_v3_shop_save('Dabrin Stores', 'Soriba road', '', '', '')`)
  await town.as(member, 'select tav_pos_product_save($1, $2)', [
    lamp,
    { name: 'Lamp', sku: '4006381333931', unit: 'piece', price_kobo: 420_000, low_stock: 2, stock: 10 },
  ])
  return { ...member, lamp }
}

const tab = (page: Page, name: string) =>
  page.getByRole('group', { name: 'Sale App sections' }).getByRole('button', { name }).click()
const status = (page: Page) => page.locator('.pos-status')
const receiptNumber = (page: Page) =>
  page
    .locator('.receipt')
    .textContent()
    .then((text) => text!.match(/R\d{6}/)![0])

async function sellLamp(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Add Lamp' }).click()
  await page.getByRole('button', { name: 'Review sale' }).click()
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Save sale' }).click()
}

const stock = async (town: JourneyTown, item: string) =>
  (
    await town.sql<{ stock: number }>('select stock::float from app.shop_stock where item_id = $1', [item])
  )[0]!.stock

/** Holds a barcode before the camera: the bars of 4006381333931. */
const holdBarcode = (page: Page) =>
  page.addInitScript(() => {
    const left = ['0001101', '0011001', '0010011', '0111101', '0100011', '0110001', '0101111', '0111011']
    left.push('0110111', '0001011')
    const flip = (bits: string) => bits.replace(/./g, (bit) => (bit === '1' ? '0' : '1'))
    const turn = (bits: string) => [...flip(bits)].reverse().join('')
    // The first digit, 4, tells which of the next six are mirrored.
    const first = [...'006381'].map((digit, at) =>
      'LGLLGG'[at] === 'L' ? left[+digit]! : turn(left[+digit]!),
    )
    const second = [...'333931'].map((digit) => flip(left[+digit]!))
    const bars = `101${first.join('')}01010${second.join('')}101`
    navigator.mediaDevices.getUserMedia = async () => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 640, height: 480 })
      const pen = canvas.getContext('2d')!
      const hold = () => {
        pen.fillStyle = '#eee'
        pen.fillRect(0, 0, 640, 480)
        pen.fillStyle = '#111'
        for (let at = 0; at < bars.length; at++) if (bars[at] === '1') pen.fillRect(130 + at * 4, 120, 4, 240)
      }
      hold()
      setInterval(hold, 100)
      return canvas.captureStream(10)
    }
  })

test('a shopkeeper sets up shop, scans goods, sells them and takes a sale back', async ({
  town,
  memberPage,
}) => {
  const member = await town.member({ firstName: 'Dabrina' })
  const page = await memberPage(member)
  await holdBarcode(page)
  await openTill(page, 'Set up your shop')
  await page.getByLabel('Shop name').fill('Dabrin Stores')
  await page.getByLabel('Choose logo').setInputFiles('tests/journeys/files/portrait.jpg')
  await expect(status(page)).toHaveText('Logo ready. Save shop details to use it on new receipts.')
  await page.getByRole('button', { name: 'Save shop details' }).click()
  await expect(status(page)).toHaveText('Shop details saved.')

  // An unknown code leads to a new item.
  await tab(page, 'New sale')
  await page.getByText('Scan a barcode').click()
  const scan = async () => {
    await page.getByRole('button', { name: 'Scan with camera / photo' }).click()
    const scanner = page.getByRole('dialog', { name: 'Scan a product barcode' })
    await scanner.getByRole('button', { name: 'Start camera' }).click()
    await expect(scanner).toBeHidden()
  }
  await scan()
  await expect(page.getByLabel('Barcode / item code')).toHaveValue('4006381333931')
  await page.getByLabel('Item name').fill('Palm oil')
  await page.locator('#pos-price').fill('1,800')
  await page.getByLabel('Sell by').selectOption('litre')
  await page.getByLabel('Opening stock').fill('2.5')
  await page.getByRole('button', { name: 'Save item' }).click()
  await expect(status(page)).toHaveText('Enter a price with up to two decimal places.')
  await expect(page.locator('#pos-price')).toBeFocused()
  await page.locator('#pos-price').fill('1800')
  await page.getByRole('button', { name: 'Save item' }).click()
  await expect(status(page)).toHaveText('Item saved.')

  await tab(page, 'New sale')
  await page.getByText('Scan a barcode').click()
  await scan()
  await expect(page.getByText('1 item type(s) · ₦1,800.00')).toBeVisible()
  await page.getByRole('button', { name: 'Review sale' }).click()
  await page.getByLabel('Customer name').fill('Bola')
  await expectAccessible(page, '#posView')
  const quantity = page.getByLabel('Quantity of Palm oil')
  await quantity.fill('2.501')
  await expect(status(page)).toHaveText('Quantity must be above zero and within available stock.')
  await quantity.fill('0.333')
  await expect(page.getByLabel('Cash received')).toHaveValue('599.40')
  await page.getByLabel('Cash received').fill('1000')
  await page.getByLabel('Customer name').fill('Bola')
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Save sale' }).click()
  const receipt = page.locator('.receipt')
  await expect(receipt).toContainText('Change: ₦400.60')
  await expectAccessible(page, '#posView')
  await expect(receipt).toContainText('Customer: Bola')
  await expect(receipt.getByAltText('Shop logo')).toBeVisible()

  await page.getByText('Correct a mistaken sale').click()
  await page.getByLabel('Reason').fill('Wrong item')
  await page.getByLabel('All items are back in my stock.').check()
  await page.getByRole('button', { name: 'Void sale' }).click()
  await expect(status(page)).toHaveText('Sale voided and stock restored.')
  await expect(receipt).toContainText('VOIDED — NOT A VALID SALE')
  await tab(page, 'My stock')
  await expect(page.getByText('2.5 litre in stock')).toBeVisible()
  await expectAccessible(page, '#posView')
  await tab(page, 'Sales & receipts')
  await expect(page.getByText('cash · VOIDED · Bola')).toBeVisible()
})

test('a sale whose answer is lost is found after a reload', async ({ town, memberPage, faults }) => {
  faults.expect(/ERR_FAILED/)
  const member = await keeper(town, 'Emenike')
  const page = await memberPage(member)
  await openTill(page)
  await loseAnswers(page, '**/tav_pos_v2_checkout')
  await sellLamp(page)
  await expect(page.getByRole('heading', { name: 'Check the previous sale' })).toBeVisible()
  await expect(status(page)).toContainText('Retry the same sale to check whether it was saved.')
  await openTill(page, '3. Receipt ready')
  expect(await receiptNumber(page)).toBe('R000001')
  expect(await stock(town, member.lamp)).toBe(9)
})

test('a sale that never arrived is sent from two tabs at once, and stored once', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const member = await keeper(town, 'Folasade')
  const page = await memberPage(member)
  await openTill(page)
  await page.route('**/tav_pos_v2_checkout', (route) => route.abort(), { times: 1 })
  await sellLamp(page)
  await expect(page.getByRole('heading', { name: 'Check the previous sale' })).toBeVisible()

  // A tab that was duplicated brings its memory along.
  const other = await page.context().newPage()
  const memory = await page.evaluate(() => ({ ...sessionStorage }))
  await other.addInitScript((memory) => Object.assign(sessionStorage, memory), memory)
  const tabs = [page, other]
  for (const one of tabs) {
    await openTill(one, 'Check the previous sale')
    await expect(status(one)).toContainText('it cannot create a duplicate receipt')
  }
  await Promise.all(tabs.map((one) => one.getByRole('button', { name: 'Check / retry sale' }).click()))
  for (const one of tabs) await expect(status(one)).toHaveText('Sale saved. Your receipt is ready.')
  expect(await Promise.all(tabs.map(receiptNumber))).toEqual(['R000001', 'R000001'])
  expect(await stock(town, member.lamp)).toBe(9)
})

test('a sale that is refused after a reload comes back into the cart', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED|status of 400 .*tav_pos_v2_checkout/)
  const member = await keeper(town, 'Gbemisola')
  const page = await memberPage(member)
  await openTill(page)
  await page.route('**/tav_pos_v2_checkout', (route) => route.abort(), { times: 1 })
  await sellLamp(page)
  await expect(page.getByRole('heading', { name: 'Check the previous sale' })).toBeVisible()
  await openTill(page, 'Check the previous sale')
  // Another till has sold the rest meanwhile.
  await town.sql('update app.shop_stock set stock = 0 where item_id = $1', [member.lamp])
  await page.getByRole('button', { name: 'Check / retry sale' }).click()
  await expect(status(page)).toContainText('There is not enough Lamp in stock: 0 left.')
  await expect(page.getByLabel('Quantity of Lamp')).toHaveValue('1')

  await town.sql('update app.shop_stock set stock = 1 where item_id = $1', [member.lamp])
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Save sale' }).click()
  await expect(page.getByRole('heading', { name: '3. Receipt ready' })).toBeVisible()
})

test('money that was checked for another quantity or price is checked again', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*tav_pos_v2_checkout/)
  const member = await keeper(town, 'Kasimu')
  const page = await memberPage(member)
  await openTill(page)
  await page.getByRole('button', { name: 'Add Lamp' }).click()
  await page.getByRole('button', { name: 'Review sale' }).click()
  const isChecked = page.getByRole('checkbox')
  const sell = page.getByRole('button', { name: 'Save sale' })
  await isChecked.check()
  await page.getByLabel('Quantity of Lamp').fill('99')
  await sell.click()
  await expect(status(page)).toHaveText('Quantity must be above zero and within available stock.')
  await expect(isChecked).not.toBeChecked()

  await isChecked.check()
  await town.sql('update app.shop_items set price_kobo = 500000 where id = $1', [member.lamp])
  await sell.click()
  await expect(status(page)).toHaveText('The price of Lamp has changed. Refresh and check the sale.')
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByLabel('Cash received')).toHaveValue('5000.00')
  await expect(isChecked).not.toBeChecked()
  expect(await stock(town, member.lamp)).toBe(10)

  // Somebody else sells of it meanwhile: the line says how much is left.
  await page.getByLabel('Quantity of Lamp').fill('2')
  await town.sql('update app.shop_stock set stock = 1 where item_id = $1', [member.lamp])
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByText('1 left')).toBeVisible()
  await isChecked.check()
  await sell.click()
  await expect(status(page)).toHaveText('Check the item quantities before completing the sale.')
  await shot(page, 'shop-short')
  await page.getByLabel('Quantity of Lamp').fill('1')
  await page.getByLabel('Quantity of Lamp').blur()

  // More than a sale may come to: the line stays, to be put right.
  await town.sql('update app.shop_items set price_kobo = 100000000000 where id = $1', [member.lamp])
  await town.sql('update app.shop_stock set stock = 500 where item_id = $1', [member.lamp])
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByLabel('Cash received')).toHaveValue('1000000000.00')
  await page.getByLabel('Quantity of Lamp').fill('101')
  await expect(status(page)).toHaveText('Sale total is too large.')
  await page.getByLabel('Quantity of Lamp').fill('2')
  await expect(page.getByLabel('Cash received')).toHaveValue('2000000000.00')
})

test('two tills change one item, and both changes stand', async ({ town, memberPage, faults }) => {
  faults.expect(/status of 400 .*tav_pos_product_save/)
  const member = await keeper(town, 'Lampreye')
  const page = await memberPage(member)
  await openTill(page)
  await tab(page, 'My stock')
  await page.getByRole('button', { name: 'Edit Lamp' }).click()
  await town.sql(`update app.shop_items set name = 'Big lamp', updated_at = now() where id = $1`, [
    member.lamp,
  ])
  await page.locator('#pos-price').fill('5000')
  await page.getByRole('button', { name: 'Save item' }).click()
  await expect(status(page)).toHaveText('Item saved.')
  const [item] = await town.sql('select name, price_kobo::int from app.shop_items where id = $1', [
    member.lamp,
  ])
  expect(item).toEqual({ name: 'Big lamp', price_kobo: 500_000 })
})

test('a count that came too late is made again, not stored by the next tap', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/status of 400 .*tav_pos_v2_stock/)
  const member = await keeper(town, 'Lami')
  const page = await memberPage(member)
  await openTill(page)
  await tab(page, 'My stock')
  const open = page.getByRole('button', { name: 'Stock in / count Lamp' })
  await open.click()
  await page.getByLabel('What are you doing?').selectOption('count')
  await page.getByLabel('Quantity (piece)').fill('8')
  await page.getByLabel('Reason').fill('Weekly count')
  await town.sql('update app.shop_stock set stock = 5 where item_id = $1', [member.lamp])
  // Whoever sells meanwhile finds the count again, and it is still the old one.
  await tab(page, 'New sale')
  await expect(page.getByText('5 left')).toBeVisible()
  await tab(page, 'My stock')
  await open.click()
  await expect(page.getByLabel('Quantity (piece)')).toHaveValue('8')
  await page.getByRole('button', { name: 'Save stock' }).click()
  await expect(status(page)).toHaveText('Stock changed while you counted. Refresh and count again.')
  await expect(page.getByLabel('Quantity (piece)')).toHaveValue('')
  await expect(page.getByLabel('Reason')).toHaveValue('Weekly count')
  expect(await stock(town, member.lamp)).toBe(5)
})

test('changes that were never saved are not taken for the saved ones', async ({ town, memberPage }) => {
  const page = await memberPage(await keeper(town, 'Morenike'))
  await openTill(page)
  const unsaved = page.getByText('Your last changes are not saved yet.')
  const price = page.locator('#pos-price')
  const edit = async () => {
    await tab(page, 'My stock')
    await page.getByRole('button', { name: 'Edit Lamp' }).click()
  }
  await edit()
  await price.fill('77')
  await expect(unsaved).toBeHidden()
  await edit()
  await expect(price).toHaveValue('77')
  await expect(unsaved).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  await edit()
  await expect(price).toHaveValue('4200')
  await expect(unsaved).toBeHidden()

  await tab(page, 'Shop details')
  const name = page.getByLabel('Shop name')
  await name.fill('Another shop')
  await edit()
  await tab(page, 'Shop details')
  await expect(unsaved).toBeVisible()
  await page.getByRole('button', { name: 'Show the saved details' }).click()
  await expect(name).toHaveValue('Dabrin Stores')
})

test('each branch has stock of its own', async ({ town, memberPage }) => {
  const page = await memberPage(await keeper(town, 'Jumoke'))
  await openTill(page)
  await tab(page, 'Shop details')
  await page.getByRole('button', { name: '+ Add branch' }).click()
  await page.getByLabel('Branch name').fill('Soriba shop')
  await page.getByRole('button', { name: 'Save branch' }).click()
  const picker = page.getByLabel('Branch', { exact: true })
  await picker.selectOption('Soriba shop')
  await tab(page, 'My stock')
  await expect(page.getByText('0 piece in stock · Low stock')).toBeVisible()
  await page.getByRole('button', { name: 'Stock in / count Lamp' }).click()
  await page.getByLabel('Quantity').fill('3')
  await page.getByLabel('Reason').fill('New delivery')
  await page.getByRole('button', { name: 'Save stock' }).click()
  await expect(page.getByText('3 piece in stock')).toBeVisible()

  await tab(page, 'New sale')
  await page.getByRole('button', { name: 'Add Lamp' }).click()
  await expect(picker).toBeDisabled()
  await page.getByRole('button', { name: 'Clear sale' }).click()
  await picker.selectOption('Main shop')
  await expect(page.getByText('10 left')).toBeVisible()
})

test('what was typed for one barcode waits for it, and does not go with another', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await keeper(town, 'Lolade'))
  await openTill(page)
  const name = page.getByLabel('Item name')
  const scan = async (code: string) => {
    await tab(page, 'My stock')
    await page.getByLabel('Scan barcode / item code').fill(code)
    await page.getByRole('button', { name: 'Use code' }).click()
    await expect(page.getByLabel('Barcode / item code')).toHaveValue(code)
  }
  await scan('777')
  await name.fill('Palm oil')
  await scan('888')
  await expect(name).toHaveValue('')
  await scan('777')
  await expect(name).toHaveValue('Palm oil')
})

test('the browser’s own reader is used where there is one', async ({ town, memberPage }) => {
  const page = await memberPage(await keeper(town, 'Hauwa'))
  await holdBarcode(page)
  await page.addInitScript(() => {
    const Own = class {
      static getSupportedFormats = async () => ['ean_13']
      detect = async () => [{ rawValue: '4006381333931' }]
    }
    Object.assign(window, { BarcodeDetector: Own })
  })
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  await openTill(page)
  await page.getByText('Scan a barcode').click()
  await page.getByRole('button', { name: 'Scan with camera / photo' }).click()
  await page.getByRole('button', { name: 'Start camera' }).click()
  await expect(page.getByText('1 item type(s) · ₦4,200.00')).toBeVisible()
  expect(asked.filter((address) => address.includes('reader-library'))).toEqual([])
})

test('a barcode goes to whoever asked last, and no camera films a page that nobody sees', async ({
  town,
  memberPage,
}) => {
  const page = await memberPage(await keeper(town, 'Nneka'))
  await page.addInitScript(() => {
    const film = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    const opened: MediaStream[] = []
    // The phone asks first whether the page may film.
    const answered = new Promise((done) => Object.assign(window, { opened, allow: done }))
    navigator.mediaDevices.getUserMedia = async (asked) => {
      document.title = 'May this page film?'
      await answered
      const stream = await film(asked)
      opened.push(stream)
      return stream
    }
  })
  await openTill(page)
  const scanner = page.getByRole('dialog', { name: 'Scan a product barcode' })
  await page.evaluate(() => {
    const taken: string[] = []
    Object.assign(window, { taken })
    window.TavroScanner.open((code) => taken.push(`first ${code}`))
    window.TavroScanner.open((code) => taken.push(`second ${code}`))
  })
  await scanner.getByLabel('Or enter the barcode').fill('123456789012')
  await scanner.getByRole('button', { name: 'Use this code' }).click()
  await expect(scanner).toBeHidden()
  expect(await page.evaluate('taken')).toEqual(['second 0123456789012'])

  const hide = (hidden: boolean) =>
    page.evaluate((hidden) => {
      Object.defineProperty(document, 'hidden', { value: hidden, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, hidden)
  await page.evaluate(() => window.TavroScanner.open(() => {}))
  // The phone's own camera app hides the page too.
  const chooser = page.waitForEvent('filechooser')
  await scanner.getByLabel('Scan a barcode photo').click()
  await chooser
  await hide(true)
  await hide(false)
  await scanner.getByRole('button', { name: 'Start camera' }).click()
  await expect(page).toHaveTitle('May this page film?')
  await hide(true)
  await expect(scanner).toBeHidden()
  await page.evaluate('allow()')
  await expect
    .poll(() =>
      page.evaluate('opened.flatMap((stream) => stream.getTracks()).map((track) => track.readyState)'),
    )
    .toEqual(['ended'])
})

test('a receipt is one narrow page, and the sales open in a spreadsheet', async ({
  town,
  memberPage,
  visitorPage,
  faults,
}) => {
  faults.expect(/ERR_FAILED/)
  const member = await keeper(town, 'Ibidun')
  const page = await memberPage(member)
  await page.addInitScript(() => {
    // Frames have a print of their own.
    window.print = () => {
      top!.document.title = `Printed ${document.querySelector('.receipt')!.getBoundingClientRect().width}`
    }
    navigator.canShare = () => true
    navigator.share = async (shared) => {
      document.title = `Shared ${shared!.files![0]!.type}`
    }
  })
  await town.sql(`update app.shop_items set name = 'Lamp (brass/glass/wick/chimney)' where id = $1`, [
    member.lamp,
  ])
  await openTill(page)
  await sellLamp(page)
  // A long name leaves the sum in one piece.
  const lines = page.getByRole('cell', { name: '₦4,200.00', exact: true }).evaluate((cell) => {
    const text = document.createRange()
    text.selectNodeContents(cell)
    return new Set([...text.getClientRects()].map(({ top }) => top)).size
  })
  expect(await lines).toBe(1)
  await page.getByText('Print or download').click()
  const file = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download receipt' }).click()
  const saved = await (await file).path()
  const paper = await visitorPage()
  await paper.setContent(readFileSync(saved, 'utf8'))
  await expect(paper).toHaveTitle('R000001')
  expect(sheets(await paper.pdf({ width: '96mm', height: '200mm' }))).toBe(1)

  await page.getByRole('button', { name: 'Print / Save PDF' }).click()
  await expect(page).toHaveTitle(/^Printed (3\d\d|400)/)

  await page.getByRole('button', { name: 'Send receipt' }).click()
  // Android takes this type and no more.
  await page.getByRole('button', { name: 'Share receipt file' }).click()
  await expect(page).toHaveTitle('Shared text/html')
  await page.getByRole('button', { name: 'WhatsApp' }).click()
  await page.getByLabel('Customer’s whatsapp number').fill('0803 123 4567')
  await page.context().route('https://wa.me/**', (route) => route.fulfill({ body: '' }))
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Send receipt →' }).click()
  await expect(await opened).toHaveURL(/^https:\/\/wa\.me\/2348031234567\?text=Dabrin%20Stores/)

  await page.getByRole('button', { name: '← Back to sales' }).click()
  const list = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download sales CSV' }).click()
  expect(readFileSync(await (await list).path(), 'utf8')).toMatch(/^\ufeff"Receipt",.*\r\n"R000001",.*\r\n$/)
  await page.route('**/tav_pos_older_sales', (route) => route.abort(), { times: 1 })
  await page.getByRole('button', { name: 'Load older sales' }).click()
  await expect(status(page)).toHaveText(/^Older sales could not load\./)
  await page.getByRole('button', { name: 'Load older sales' }).click()
  await expect(status(page)).toHaveText('All sales are shown.')
})

test('a visitor is asked to sign in', async ({ page }) => {
  await page.goto('/')
  await page.evaluate(() => window.TavroCommunity.openSaleApp())
  await page.getByRole('button', { name: 'Sign in to open my shop' }).click()
  await expect(page.getByRole('textbox', { name: 'Email' })).toBeVisible()
})

test('a shop that a broken line kept away comes by itself once it is back', async ({
  town,
  memberPage,
  faults,
}) => {
  faults.expect(/Failed to load resource|ERR_INTERNET_DISCONNECTED/)
  const page = await memberPage(await keeper(town, 'Ada'))
  await page.route('**/rpc/tav_pos_*', (route) => route.abort())
  await page.goto('/')
  await page.evaluate(() => window.TavroCommunity.openSaleApp())
  await expect(page.getByText('Your shop could not load.')).toBeVisible()
  await page.context().setOffline(true)
  await page.unroute('**/rpc/tav_pos_*')
  await page.context().setOffline(false)
  await expect(page.getByRole('button', { name: 'Add Lamp' })).toBeVisible()
})
