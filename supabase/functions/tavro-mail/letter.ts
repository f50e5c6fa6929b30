/**
 * A plain text as an e-mail in the site's dress. Blank lines part paragraphs; the line "Open the post: https://…" shows
 * as a button with its words. The last paragraph is the small print. What a member wrote stands in “ ”, so that it never
 * becomes a button of the site.
 */
export function letterPage(subject: string, text: string): string {
  const paragraphs = text.trim().split(/\n{2,}/)
  const last = paragraphs.length - 1
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <title>${escaped(subject)}</title>
  </head>
  <body style="margin: 0; padding: 24px 16px; background: #ECEDE8; color: #101C30; font: 16px/1.55 system-ui, 'Segoe UI', Roboto, Arial, sans-serif; overflow-wrap: anywhere; word-break: break-word">
    <div style="max-width: 480px; margin: 0 auto; background: #FFFFFF; border: 1px solid #D3D6D0; border-radius: 12px; overflow: hidden">
      <p style="margin: 0; padding: 16px 24px; background: #0B2447; color: #FFFFFF; font-size: 19px; font-weight: 700">Tavro Arkelo</p>
      <div style="padding: 24px">
        <h1 style="margin: 0 0 12px; font-size: 22px; line-height: 1.3">${escaped(subject)}</h1>
${paragraphs.map((words, place) => `        ${paragraph(words, place > 0 && place === last)}`).join('\n')}
      </div>
    </div>
  </body>
</html>
`
}

function paragraph(words: string, smallPrint: boolean): string {
  const [, label, address] = words.match(/^([^\n]{1,60}): (https?:\/\/[^\s”]+)$/) ?? []
  const small = 'color: #424D5C; font-size: 14px'
  if (!address) {
    const lines = escaped(words)
      .replace(/https?:\/\/[^\s”]*[^\s”.,;:!?)]/g, '<a href="$&">$&</a>')
      .replaceAll('\n', '<br>')
    return `<p style="margin: 0 0 20px${smallPrint ? `; ${small}` : ''}">${lines}</p>`
  }
  const style = smallPrint
    ? small
    : 'display: inline-block; padding: 12px 20px; background: #0B2447; color: #FFFFFF; border-radius: 8px; font-weight: 700; text-decoration: none'
  return `<p style="margin: 0 0 24px"><a href="${escaped(address)}" style="${style}">${escaped(label!)}</a></p>`
}

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => entities[sign]!)
