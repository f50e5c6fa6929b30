import { now, redraw } from './visit'

/** The member's own button. What the browser still holds back is told under the controls. */
export async function toggleSound(): Promise<void> {
  const { visit } = now
  visit.problem = ''
  await turnSound().catch(({ message }) => {
    visit.problem = message
  })
  redraw()
}

/** Silences the room, or lets the member hear it. Fails with a sentence for them. */
export async function turnSound(): Promise<void> {
  const { room } = now.visit
  if (!room) throw new Error('Join the live first, then turn sound on.')
  const wantsSound = now.isSilent || room.soundHeld
  now.isSilent = !wantsSound
  room.silence(!wantsSound)
  redraw()
  if (wantsSound && !(await room.playSound())) {
    throw new Error('Tap Turn sound on again and check your phone volume.')
  }
}
