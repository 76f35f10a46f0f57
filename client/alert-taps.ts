let holds = 0

/**
 * Makes taps on alerts open nothing until what this gives back is called: whoever taps may not be whose alerts they
 * are.
 */
export function holdAlertTaps(): () => void {
  holds += 1
  return () => {
    holds -= 1
  }
}

export const areAlertTapsHeld = (): boolean => holds > 0
