import { html, nothing } from 'lit-html'
import { keptForm } from '../../core/forms/kept-form'
import { renderPlace } from '../../core/page/frame'
import { field } from '../../ui/field'
import { saveFile } from '../../ui/save-file'

interface Cv extends Record<string, string> {
  name: string
  contact: string
  goal: string
  education: string
  skills: string
  experience: string
}

/** All headings stand there, also with nothing below them. */
const cvText = ({ name, contact, goal, education, skills, experience }: Cv) =>
  [
    ...[name, contact, ''],
    ...['PERSONAL STATEMENT', goal, ''],
    ...['EDUCATION', education, ''],
    ...['SKILLS', skills, ''],
    ...['EXPERIENCE & PROJECTS', experience],
  ].join('\n')

const form = keptForm<Cv>('cv', () => ({
  name: '',
  contact: '',
  goal: '',
  education: '',
  skills: '',
  experience: '',
}))

/** As last previewed: that is what the file holds. */
let previewed = ''
export const forgetCv = () => {
  previewed = ''
}

function preview(event: Event): void {
  event.preventDefault()
  previewed = cvText(form.values)
  renderPlace()
  document.getElementById('learnCVResult')?.scrollIntoView({ block: 'start' })
}

const download = () => saveFile(new Blob([previewed], { type: 'text/plain;charset=utf-8' }), 'My-CV.txt')

const line = (name: keyof Cv & string, label: string, more: object = { lines: 4, most: 2000 }) =>
  field({ name, id: `cv-${name}`, label, value: form.values[name], ...more })

export const drawCv = () => html`<div class="ln-cv">
  <section class="card stack">
    <h2>Make your experience count</h2>
    <p>
      Create a simple text CV you can download and edit. Include school projects, volunteering and apprenticeships as well as
      paid work. This form does not save or send your details to Tavro.
    </p>
  </section>
  <form id="learnCVForm" class="panel" @input=${form.take} @submit=${preview}>
    ${line('name', 'Your name', { most: 160, required: true, autocomplete: 'name' })}
    ${line('contact', 'Email or phone you want employers to use', { most: 160 })}
    ${line('goal', 'Short personal statement')} ${line('education', 'Education and qualifications')}
    ${line('skills', 'Skills')} ${line('experience', 'Work, projects or volunteering')}
    <div class="actions"><button class="btn primary" type="submit">Preview my CV</button></div>
  </form>
  <div id="learnCVResult" role="status">
    ${
      previewed
        ? html`<section class="card stack">
            <h2>Your CV preview</h2>
            <p class="as-written">${previewed}</p>
            <div>
              <button id="learnCVDownload" class="btn" type="button" @click=${download}>Download CV (.txt)</button>
            </div>
          </section>`
        : nothing
    }
  </div>
</div>`
