import { noChange, nothing } from 'lit-html'
import { Directive, directive, type ElementPart } from 'lit-html/directive.js'

/** Attributes whose names differ from one element to the next: html`<button ${attributes({ 'data-open': id })}>`. */
export const attributes = directive(
  class extends Directive {
    private known: string[] = []

    override update({ element }: ElementPart, [values]: [Record<string, string>]) {
      for (const name of this.known) if (!(name in values)) element.removeAttribute(name)
      for (const [name, value] of Object.entries(values)) element.setAttribute(name, value)
      this.known = Object.keys(values)
      return noChange
    }

    override render(_values: Record<string, string>) {
      return nothing
    }
  },
)
