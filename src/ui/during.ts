/** A control rests while what it began is under way. */
export async function during<Answer>(control: HTMLElement, work: PromiseLike<Answer>): Promise<Answer> {
  const pressed = control as HTMLButtonElement
  pressed.disabled = true
  try {
    return await work
  } finally {
    pressed.disabled = false
  }
}
