import { html, nothing, render } from 'lit-html'
import { saveFile } from '../../ui/save-file'
import { shareSheet } from '../../ui/share'
import receiptStyles from './receipt.css?inline'
import pageStyles from './receipt-page.css?inline'
import { say } from './record'
import { changeOf, figure, format, isLogo, METHODS, type Sale, time, VOID_LINE } from './rules'
import './receipt.css'

/** A sale as its customer gets it, with the shop as it was that day. */
export const receiptOf = (sale: Sale) => {
  const { shop, items, receipt_no, created_at, customer, total_kobo, paid_kobo, method } = sale
  const isVoid = sale.status === 'voided'
  return html`<article class="receipt">
    ${isLogo(shop.logo_data_url) ? html`<img src=${shop.logo_data_url} alt="Shop logo" />` : nothing}
    <h2>${shop.name}</h2>
    ${shop.branch ? html`<p><b>${shop.branch}</b></p>` : nothing}${shop.address ? html`<p>${shop.address}</p>` : nothing}
    ${shop.branch_address ? html`<p>${shop.branch}: ${shop.branch_address}</p>` : nothing}
    <p><b>SALES RECEIPT</b><br />${receipt_no}<br />${time(created_at)}</p>
    ${isVoid ? html`<p class="receipt-void">${VOID_LINE}</p>` : nothing}
    ${customer ? html`<p>Customer: ${customer}</p>` : nothing}
    <table>
      <thead>
        <tr><th>Item</th><th>Qty</th><th>Amount</th></tr>
      </thead>
      <tbody>
        ${items.map(
          ({ name, unit, price_kobo, quantity, total_kobo }) => html`<tr>
            <td>${name}<small>${format(price_kobo)} / ${unit}</small></td>
            <td>${figure(quantity)} ${unit}</td>
            <td>${format(total_kobo)}</td>
          </tr>`,
        )}
      </tbody>
    </table>
    <p class="receipt-total"><span>Total</span><span>${format(total_kobo)}</span></p>
    <p>Paid: ${format(paid_kobo)} · ${METHODS[method]}<br />Change: ${format(changeOf(sale))}</p>
    ${isVoid ? html`<p>${sale.void_reason}</p>` : nothing}
    ${shop.receipt_note ? html`<p>${shop.receipt_note}</p>` : nothing}
    <small>Recorded with Tavro Sale App<br />This receipt records the seller’s confirmation of payment.</small>
  </article>`
}

/** The receipt as a page of its own. */
function pageOf(sale: Sale): Document {
  const page = document.implementation.createHTMLDocument(sale.receipt_no)
  const [letters, width] = [page.createElement('meta'), page.createElement('meta')]
  letters.setAttribute('charset', 'utf-8')
  Object.assign(width, { name: 'viewport', content: 'width=device-width, initial-scale=1' })
  page.head.prepend(letters, width)
  render(receiptOf(sale), page.body)
  return page
}

function fileOf(sale: Sale): File {
  // The template's own marks mean nothing there. The site's rules allow no styles in a page, so they join its text.
  const page = pageOf(sale).documentElement.outerHTML.replace(/<!--[^>]*-->/g, '')
  const text = `<!doctype html>${page.replace('</head>', () => `<style>${receiptStyles}${pageStyles}</style></head>`)}`
  // Android shares only what is called by this type and no more; the page names its letters itself.
  return new File([text], `${sale.receipt_no}.html`, { type: 'text/html' })
}

export function saveReceipt(sale: Sale): void {
  const file = fileOf(sale)
  saveFile(file, file.name)
}

export async function shareReceipt(sale: Sale): Promise<void> {
  const file = fileOf(sale)
  if (!navigator.canShare?.({ files: [file] })) {
    saveFile(file, file.name)
    return say('Receipt file downloaded with your logo. Attach it in WhatsApp or email.')
  }
  if ((await shareSheet({ title: 'Sales receipt', files: [file] })) === 'unavailable')
    say('Could not share. Use Download receipt and attach it in your chosen app.', true)
}

let frame: HTMLIFrameElement | null = null

/** Nothing of the last member's receipt stays on the page. */
export function forgetPrint(): void {
  frame?.remove()
  frame = null
}

export async function printReceipt(sale: Sale): Promise<void> {
  forgetPrint()
  frame = document.createElement('iframe')
  frame.title = 'Printable receipt'
  frame.className = 'pos-print'
  // Some browsers put the empty page in only then.
  const isReady = new Promise((done) => frame?.addEventListener('load', done, { once: true }))
  document.body.append(frame)
  await isReady
  try {
    const paper = frame.contentWindow as Window & typeof globalThis
    const page = paper.document
    page.replaceChild(page.adoptNode(pageOf(sale).documentElement), page.documentElement)
    const styles = new paper.CSSStyleSheet()
    styles.replaceSync(receiptStyles + pageStyles)
    page.adoptedStyleSheets = [styles]
    await Promise.all([...page.images].map((image) => image.decode().catch(() => {})))
    paper.focus()
    paper.print()
  } catch {
    say('Use Download receipt, open it, then choose Print.', true)
  }
}
