/** A phone's field is left when the finger has gone up, and the tap is over by then. */
export const afterTap = (then: () => void): void => then()
