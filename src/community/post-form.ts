import { html, nothing } from 'lit-html'
import { explain } from '../core/backend/call'
import { keptForm } from '../core/forms/kept-form'
import { requireWrite } from '../core/people/rights'
import { attributes } from '../ui/attributes'
import { type Dialog, type DialogOptions, openDialog } from '../ui/dialog'
import type { Draft } from './tagged'

type Typed = Record<string, string>

/** A form whose answers become a post. Nothing is public until the member has checked and published it in the composer. */
interface PostForm<Fields extends Typed> {
  /** Under this name the answers are kept until the composer has taken them. */
  name: string
  head: Pick<DialogOptions, 'title' | 'label' | 'closeLabel' | 'closedBy'>
  empty: Fields
  fields: (typed: Fields) => unknown
  button: string
  /** The post, or the sentence that says what is wrong. */
  write: (typed: Fields) => Draft | string
  /** Said when the composer does not take it, because another post is unfinished. */
  refused: string
}

let open: Dialog | null = null

export function closePostForm(): void {
  open?.close()
}

export function openPostForm<Fields extends Typed>(form: PostForm<Fields>): void {
  if (!requireWrite(() => openPostForm(form))) return
  const { head, empty, button, write, refused } = form
  const kept = keptForm<Fields>(form.name, () => empty)

  const send = async (event: Event) => {
    event.preventDefault()
    const draft = write(kept.values)
    if (typeof draft === 'string') return show(draft)
    const problem = await handOver(draft, refused)
    if (problem) return show(problem)
    kept.forget()
    dialog.close()
    // The focus could not go there while the dialog lay over it.
    window.TavroCommunity.composeUpdate()
  }
  const show = (problem = '') =>
    dialog.draw(html`<form class="stack" @input=${kept.take} @submit=${send}>
      ${form.fields(kept.values)}
      <p class="err-line" role="alert">${problem || nothing}</p>
      <div class="actions">
        <button class="btn" type="button" @click=${() => dialog.close()} ${attributes(head.closedBy ?? {})}>Cancel</button>
        <button class="btn primary" type="submit">${button}</button>
      </div>
    </form>`)

  const dialog = openDialog(
    {
      ...head,
      onClose: () => {
        if (open === dialog) open = null
      },
    },
    '',
  )
  open = dialog
  show()
  dialog.element.querySelector<HTMLElement>('input, select, textarea')?.focus()
}

/** Nothing once the composer has taken the post, else the reason: `refused` while it holds another one. */
export async function handOver({ title, body }: Draft, refused: string): Promise<string> {
  try {
    return (await window.TavroCommunity.prepareCommunityDraft(title, body)) ? '' : refused
  } catch (error) {
    return explain(error)
  }
}
