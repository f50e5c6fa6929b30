import { expect, it, vi } from 'vitest'
import { saveFile } from '../../../ui/save-file'
import { GrowingFile } from './disk'

vi.mock('../../../ui/save-file', () => ({ saveFile: vi.fn() }))
vi.stubGlobal('navigator', { userAgent: 'Linux' })

/** A disk that is full after so many pieces. */
const disk = (room: number) => {
  const written: string[] = []
  const handle = {
    name: 'lesson.webm',
    createWritable: async () => ({
      async write(piece: Blob) {
        if (written.length === room) throw new Error('The disk is full.')
        written.push(await piece.text())
      },
      close: async () => {},
    }),
  }
  vi.stubGlobal('window', { showSaveFilePicker: async () => handle })
  return written
}

const record = async (...pieces: string[]) => {
  const file = (await GrowingFile.open('class.webm', 'video/webm;codecs=vp9'))!
  for (const piece of pieces) file.add(new Blob([piece]))
  return file.close()
}

it('writes a class to the disk in order', async () => {
  const written = disk(9)
  expect(await record('head ', 'two ', 'three')).toBe('whole')
  expect(written).toEqual(['head ', 'two ', 'three'])
  expect(saveFile).not.toHaveBeenCalled()
})

it('keeps what a full disk refused as a file that plays by itself, and says so', async () => {
  const written = disk(2)
  expect(await record('head ', 'two ', 'three ', 'four')).toBe('broken')
  expect(written).toEqual(['head ', 'two '])
  const [rest, name] = vi.mocked(saveFile).mock.lastCall!
  expect([await rest.text(), name]).toEqual(['head three four', 'lesson-rest.webm'])
})

it('records nothing for a host who closes the question where to put it', async () => {
  vi.stubGlobal('window', { showSaveFilePicker: () => Promise.reject(new DOMException('', 'AbortError')) })
  expect(await GrowingFile.open('class.webm', '')).toBeNull()
})
