/*
 * Draws two pictures in a browser page and stores them under many photo names of a filled town.
 * Each is drawn once and its bytes are reused, so the drawing costs the same however many names
 * the query finds. The page's only task is to make WebP files, and it closes before the database
 * is asked. What it sends back is base64 text, which becomes a buffer here. The town must be
 * filled before this runs, as the names come from its posts and profiles.
 */
import type { Browser } from '@playwright/test'
import type { Town } from '../platform/index.ts'
import { storeFile } from '../platform/storage/service.ts'
import { smallerOf } from '../src/lib/media.ts'
import { postId } from './big-town.ts'

/**
 * Puts photos behind the names that the newest posts of a big town and their people carry, as heavy as those that phones
 * make for cards: 130 KB, and a face 4 KB.
 */
export async function hangPhotos(town: Town, browser: Browser): Promise<void> {
  const page = await browser.newPage()
  const draw = async (width: number, height: number, grain: number) =>
    Buffer.from(await page.evaluate(drawPhoto, { width, height, grain }), 'base64')
  const photo = await draw(600, 800, 48)
  const face = await draw(144, 144, 24)
  await page.close()
  // Takes twenty discussions and twenty other posts, so that neither kind crowds out the other.
  // `unnest` gives a row for each image, and none for a post without images. `union` without `all`
  // drops repeated pairs of person and path. The faces are those of the authors, and of whoever
  // replied to post 1.
  const files = await town.sql<{ id: string; path: string }>(
    `with newest as (
       (select * from threads where category = 'discussion' order by created_at desc limit 20) union all
       (select * from threads where category <> 'discussion' order by created_at desc limit 20)
     )
     select author_id as id, unnest(images) as path from newest union
     select id, avatar_path from profiles where id in (
       select author_id from newest union select author_id from replies where thread_id = $1)`,
    [postId(1)],
  )
  for (const { path, id } of files) {
    // The path alone tells a face from a photo, so the query needs no column for the kind.
    const bytes = path.includes('/avatar-') ? face : photo
    // The bytes go under the name that `smallerOf` makes, not under the path found in the row.
    await storeFile(town.ground, 'photos', smallerOf(path), bytes, 'image/webp', id)
  }
}

/** Runs in the page: waves with some grain. */
async function drawPhoto({ width, height, grain }: { width: number; height: number; grain: number }) {
  // Playwright sends this function to the page as source text, so it can use its argument and the
  // browser's globals, but nothing else from this module.
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')!
  const picture = pen.createImageData(width, height)
  for (let i = 0; i < picture.data.length; i++) {
    const pixel = i >> 2
    // Four bytes make a pixel: bytes 4 to 7 belong to pixel 1, and byte 7 is its opacity, always
    // full. The wave runs between 30 and 190, and a grain of 48 lifts it to less than 238, so no
    // colour is cut off at 255. The grain is random for each colour and gives the file its weight:
    // smooth waves alone would pack far smaller.
    picture.data[i] = i % 4 === 3 ? 255 : 110 + 80 * Math.sin(pixel / 90) + Math.random() * grain
  }
  pen.putImageData(picture, 0, 0)
  const bytes = new Uint8Array(
    await (await canvas.convertToBlob({ type: 'image/webp', quality: 0.8 })).arrayBuffer(),
  )
  // `btoa` takes only characters up to 255, so each byte becomes one character first.
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''))
}
