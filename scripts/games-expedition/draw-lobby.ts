// Takes the picture of the expedition's lobby in the game itself: npx tsx scripts/games-expedition/draw-lobby.ts
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from '@playwright/test'
import { createServer } from 'vite'
import { findChromium } from '../browser'

const [WIDTH, HEIGHT] = [880, 495]
const root = join(import.meta.dirname, '../..')

const site = await createServer({ root, configFile: false, server: { port: 0 }, logLevel: 'error' })
await site.listen()
const browser = await chromium.launch({
  executablePath: findChromium(),
  args: ['--use-gl=angle', '--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
})
const page = await browser.newPage({ viewport: { width: WIDTH, height: HEIGHT } })
await page.route('**/lobby-picture', (route) =>
  route.fulfill({
    contentType: 'text/html',
    body: '<canvas style="position:fixed;inset:0;width:100%;height:100%">',
  }),
)
await page.goto(new URL('lobby-picture', site.resolvedUrls!.local[0]).href)
const picture = await page.evaluate<string>(
  `import('/scripts/games-expedition/lobby-scene.ts').then((scene) => scene.takePicture())`,
)
await writeFile(
  join(root, 'src/games/expedition/assets/lobby.webp'),
  Buffer.from(picture.split(',')[1]!, 'base64'),
)
await browser.close()
await site.close()
