/**
 * A browser's field is left as soon as a tap goes down elsewhere, and what stands there when it goes up gets the tap. What
 * moves the page waits until then.
 */
let isDown = false
if (typeof window !== 'undefined') {
  const note = ({ type }: MouseEvent) => {
    isDown = type === 'mousedown'
  }
  window.addEventListener('mousedown', note, true)
  window.addEventListener('mouseup', note, true)
}

export function afterTap(then: () => void): void {
  if (!isDown) then()
  // The click comes right behind.
  else window.addEventListener('mouseup', () => setTimeout(then), { capture: true, once: true })
}
