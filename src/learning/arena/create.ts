import { html } from 'lit-html'
import { keptForm } from '../../core/forms/kept-form'
import { ask } from '../../core/forms/question'
import { go } from '../../core/page/frame'
import { requireProfile } from '../../core/people/rights'
import { choice, field } from '../../ui/field'
import { arena, change, create, wanted } from './record'
import { KINDS, type Kind } from './rules'

export function openCreate(): void {
  if (!requireProfile()) return
  if (!arena.canHost) {
    return change({ said: 'Only an approved adult host or moderator can create a competition.' })
  }
  const fields = keptForm(
    'competition',
    () => ({ kind: wanted.kind ?? 'debate', title: '' }) as Record<string, string>,
  )
  ask({
    title: 'Create a competition',
    confirm: 'Create competition',
    closedBy: { 'data-arena-close': '' },
    fields,
    body: () => html`
      ${choice({
        name: 'kind',
        id: 'arenaKind',
        label: 'Choose competition',
        value: fields.values.kind,
        options: Object.entries(KINDS).map(([kind, { name }]) => [kind, name] as const),
      })}
      ${field({
        name: 'title',
        id: 'arenaTitle',
        label: 'Debate topic or competition name',
        value: fields.values.title,
        least: 3,
        most: 120,
        required: true,
        placeholder: 'e.g. Should every student learn a practical skill?',
      })}
      <p>
        Up to 12 students. Debate: equal teams, one 2-minute speech each. Spelling: five words each, 30 seconds per word.
      </p>
      <p class="soft">
        Arrange your Tavro Live session and an adult moderator before starting. This creates the competition board; it does
        not start a live broadcast.
      </p>`,
    async act() {
      const { kind, title } = fields.values as { kind: Kind; title: string }
      const id = fields.rowId
      await create(id, { kind, title })
      wanted.kind = kind
      go('arena', id)
    },
  })
}
