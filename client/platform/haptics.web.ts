/* Browsers on phones can vibrate, and some do. */

const play = (pattern: number | number[]) => () => {
  if (typeof navigator !== 'undefined' && 'vibrate' in navigator) navigator.vibrate(pattern)
}

export const haptics = {
  tap: play(15),
  success: play([20, 60, 20]),
  warning: play([30, 80, 30]),
  error: play([40, 60, 40, 60, 40]),
}
