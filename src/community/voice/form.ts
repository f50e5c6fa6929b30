import { html, nothing } from 'lit-html'
import { choice, field, named } from '../../ui/field'
import { AREAS, TOPICS, type Type, type Typed } from './rules'

export const FORMS = {
  need: {
    title: 'Share a local need',
    example: 'e.g. More reliable water in our area',
    details: 'What is needed, and who would it help?',
  },
  youth: {
    title: 'Suggest a youth project',
    example: 'e.g. Weekend computer lessons',
    details: 'What is your idea, and who would it help?',
  },
  notice: {
    title: 'Share a useful notice',
    example: 'Name of the programme or notice',
    details: 'Explain the notice in simple words',
  },
}

export const fields = (type: Type, typed: Typed) => html`
  ${field({
    name: 'headline',
    id: 'voiceHeadline',
    label: 'Short title',
    value: typed.headline,
    required: true,
    least: 3,
    most: 85,
    placeholder: FORMS[type].example,
  })}
  ${choice({
    name: 'area',
    id: 'voiceNewArea',
    label: 'Area',
    value: typed.area,
    required: true,
    options: [['', 'Choose area'], ...named(AREAS)],
  })}
  ${choice({ name: 'topic', id: 'voiceTopic', label: 'Topic', value: typed.topic, options: named(TOPICS) })}
  ${
    type === 'notice'
      ? html`${field({
          name: 'source',
          id: 'voiceSource',
          label: 'Original source link',
          value: typed.source,
          type: 'url',
          most: 500,
          placeholder: 'https://…',
          required: true,
        })}
        ${field({
          name: 'audience',
          id: 'voiceAudience',
          label: 'Who is it for?',
          value: typed.audience,
          most: 180,
          placeholder: 'e.g. Students, farmers or job seekers',
          required: true,
        })}`
      : nothing
  }
  ${field({
    name: 'details',
    id: 'voiceDetails',
    label: FORMS[type].details,
    value: typed.details,
    required: true,
    lines: 4,
    least: 10,
    most: 2200,
    placeholder: 'Describe the need or idea clearly. Use an area name, not a private home address.',
  })}
  ${
    type === 'notice'
      ? nothing
      : field({
          name: 'help',
          id: 'voiceHelp',
          label: 'What could help? (optional)',
          value: typed.help,
          lines: 2,
          most: 500,
          placeholder: 'Suggest a small first step or useful support.',
        })
  }
  <p class="soft">
    This will be a public Daily Update post with your display name. Keep phone numbers, private addresses, identity documents
    and other people’s private details out of it. Discuss needs respectfully.
  </p>
  <p class="soft">
    Next, review your details and optionally add photos or video. Nothing is posted until you press Post.
  </p>`
