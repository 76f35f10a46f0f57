/* Browsers have `crypto` by themselves. */
export {}
