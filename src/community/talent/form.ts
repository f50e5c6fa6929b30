import { html } from 'lit-html'
import { choice, field, named } from '../../ui/field'
import { type NEW, OFFERS, PLACES, TALENTS } from './rules'

const asked = (question: string, values: string[]) => [['', question] as const, ...named(values)]

/** The form "Share my talent". */
export const fields = ({ headline, category, place, offer, details }: typeof NEW) => html`
  ${field({
    name: 'headline',
    id: 'talentHeadline',
    label: 'What do you do?',
    value: headline,
    required: true,
    least: 3,
    most: 85,
    placeholder: 'e.g. I sing and write my own songs',
  })}
  ${choice({
    name: 'category',
    id: 'talentNewCategory',
    label: 'Choose your talent',
    value: category,
    options: asked('Choose a category', TALENTS),
    required: true,
  })}
  ${choice({
    name: 'place',
    id: 'talentNewPlace',
    label: 'Based in',
    value: place,
    options: asked('Choose location', PLACES),
    required: true,
  })}
  ${choice({
    name: 'offer',
    id: 'talentNewOffer',
    label: 'Available for',
    value: offer,
    options: named(OFFERS),
  })}
  ${field({
    name: 'details',
    id: 'talentDetails',
    label: 'Tell us about your work',
    value: details,
    required: true,
    lines: 4,
    least: 10,
    most: 2200,
    placeholder: 'Describe your skill, what you have made and what you would like to do next.',
  })}
  <p class="soft">
    Next: add your photos or videos. You can upload or record a video in the post screen, then review before posting.
  </p>
  <p class="soft">
    Your work and display name will be public. Share your own work or content you have permission to use. Keep contact
    details private.
  </p>`
