import { saveFile } from '../../../ui/save-file'

/** The browser's way to a file that the member has chosen, where there is one. */
interface Handle {
  name: string
  createWritable(): Promise<FileSystemWritableFileStream>
}
type Picker = (options: object) => Promise<Handle>

/** A file that grows while the class goes on: on the disk where the browser can, else in the page until the end. */
export class GrowingFile {
  /** Without it a player cannot read what follows. */
  private head?: Blob
  private pieces: Blob[] = []
  private writing: Promise<void> = Promise.resolve()
  private isBroken = false

  private constructor(
    public name: string,
    private readonly type: string,
    private disk?: FileSystemWritableFileStream,
  ) {}

  /** Asks the member where to put it; null when they have changed their mind. */
  static async open(name: string, type: string): Promise<GrowingFile | null> {
    const ask = (window as { showSaveFilePicker?: Picker }).showSaveFilePicker
    if (!ask || /Android|iPhone|iPad|iPod/.test(navigator.userAgent)) return new GrowingFile(name, type)
    const [plain = 'video/webm'] = type.split(';')
    const accept = { [plain]: [name.slice(name.lastIndexOf('.'))] }
    try {
      const handle = await ask({ suggestedName: name, types: [{ description: 'Video', accept }] })
      return new GrowingFile(handle.name, type, await handle.createWritable())
    } catch (error) {
      return (error as Error).name === 'AbortError' ? null : new GrowingFile(name, type)
    }
  }

  add(piece: Blob): void {
    if (!piece.size) return
    this.head ??= piece
    if (!this.disk) return void this.pieces.push(piece)
    this.writing = this.writing.then(async () => {
      try {
        if (this.isBroken) throw new Error('The disk has failed before.')
        await this.disk!.write(piece)
      } catch {
        this.isBroken = true
        this.pieces.push(piece)
      }
    })
  }

  /** Says what the member finds: the whole file, a file and what did not fit into it, or nothing. */
  async close(): Promise<'whole' | 'broken' | 'empty'> {
    await this.writing
    await this.disk?.close().catch(() => {
      this.isBroken = true
    })
    if (!this.head) return 'empty'
    if (this.pieces.length) {
      const rest = this.isBroken ? [this.head, ...this.pieces] : this.pieces
      const name = this.isBroken ? this.name.replace(/(\.\w+)?$/, '-rest$1') : this.name
      saveFile(new Blob(rest, { type: this.type.split(';')[0] || 'video/webm' }), name)
    }
    return this.isBroken ? 'broken' : 'whole'
  }

  /** Nothing was recorded after all. */
  async drop(): Promise<void> {
    await this.disk?.abort().catch(() => {})
  }
}
