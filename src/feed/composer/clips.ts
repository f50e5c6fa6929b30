import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { keptFiles } from '../../core/forms/kept-files'
import { canPlay } from '../../lib/private-clip'
import type { Chosen } from '../../ui/chosen-files'
import { toast } from '../../ui/toast'
import { clipProblem, clipType } from './rules'

export type Clip = Chosen<File>

/** The clips of a draft, chosen or filmed. `chosen` counts its photos and videos together. */
export function makeClipList(chosen: () => number, redraw: () => void) {
  const clips = keptFiles<File>('clips of the post', redraw)
  return Object.assign(clips, {
    /** Adds a clip, or tells the member why not. */
    async choose(file: File): Promise<void> {
      const problem = clipProblem(file, chosen())
      if (problem) return toast(problem)
      const whole = await canPlay(file).catch(() => false)
      if (whole) clips.put(new File([file], file.name, { type: clipType(file)! }))
      else toast('That video is incomplete and would not play. Choose another copy.')
    },

    view: (locked: boolean, edit: (clip: Clip) => void) =>
      clips.count
        ? repeat(
            clips.items,
            (clip) => clip,
            (clip, index) => html`<div class="cp-video">
              <video
                src=${clip.url}
                controls
                playsinline
                preload="metadata"
                aria-label="Selected video ${index + 1}"
              ></video>
              <small>${clip.file.name} · ${(clip.file.size / 1024 / 1024).toFixed(1)} MB</small>
              <div class="row-of">
                <button
                  class="btn small"
                  type="button"
                  data-edit-video=${index}
                  aria-disabled=${locked ? 'true' : nothing}
                  @click=${() => edit(clip)}
                >
                  Edit video ${index + 1}
                </button>
                <button
                  class="btn small"
                  type="button"
                  data-remove-video=${index}
                  ?disabled=${locked}
                  @click=${() => clips.remove(clip)}
                >
                  Remove video ${index + 1}
                </button>
              </div>
            </div>`,
          )
        : nothing,
  })
}
