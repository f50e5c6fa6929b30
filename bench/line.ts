import { createServer, request } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { gzipSync } from 'node:zlib'

/** Something that travelled to the browser. */
export interface Travelled {
  url: string
  bytes: number
}

/**
 * A line between a browser and a town on this machine that weighs all that comes to the browser: pages, answers, news,
 * and what the offline worker fetches. Texts that the town sends as they are count as they would travel from a hosted
 * service, which packs them. Pictures and videos count only `withMedia`.
 */
export async function openLine({ withMedia = false } = {}) {
  const all: Travelled[] = []
  // A header that came before costs next to nothing: a hosted service names it by its number.
  const known = new Set<string>()
  const weightOf = (headers: string[]) =>
    headers.reduce((sum, one) => {
      if (known.has(one)) return sum + 1
      known.add(one)
      return sum + one.length
    }, 0)
  const weigh = (url: string, bytes: number) => void all.push({ url, bytes })

  const line = createServer((asked, answer) => {
    const url = asked.url!
    const onward = request(url, { method: asked.method, headers: asked.headers }, (answered) => {
      const parts: Buffer[] = []
      answered.on('data', (part) => parts.push(part))
      answered.on('end', () => {
        const body = Buffer.concat(parts)
        const { 'content-type': type = '', 'content-encoding': packed } = answered.headers
        const isText = /text|json|javascript|svg/.test(type)
        const size = packed || !isText ? body.length : Math.min(body.length, gzipSync(body).length)
        if (withMedia || !/^(image|video)\//.test(type)) weigh(url, size + weightOf(answered.rawHeaders))
      })
      answer.writeHead(answered.statusCode!, answered.rawHeaders)
      answered.pipe(answer)
    })
    onward.on('error', () => answer.destroy())
    asked.pipe(onward)
  })
  // The change feed.
  line.on('connect', (asked, page, head) => {
    const [host, port] = asked.url!.split(':')
    const town = connect(Number(port), host, () => {
      page.write('HTTP/1.1 200 OK\r\n\r\n')
      town.write(head)
      town.pipe(page).pipe(town)
    })
    town.on('data', (part) => weigh('change feed', part.length))
    for (const end of [page, town]) end.on('error', () => end.destroy())
  })
  await new Promise<void>((done) => void line.listen(0, '127.0.0.1', done))

  return {
    /** For the browser: also what is on this machine goes through. */
    proxy: { server: `http://127.0.0.1:${(line.address() as AddressInfo).port}`, bypass: '<-loopback>' },
    /** What has travelled since the last call. */
    take: () => all.splice(0),
    /** Resolves when nothing has travelled for a while. */
    async quiet(time = 3000) {
      for (let seen = -1; seen !== all.length; ) {
        seen = all.length
        await new Promise((done) => setTimeout(done, time))
      }
    },
    close: () => void line.close(),
  }
}

export const kilobytes = (travelled: Travelled[]) =>
  travelled.reduce((sum, { bytes }) => sum + bytes, 0) / 1000
