/** A phone makes no rules of the styles, so nothing is put off there (styles-when-used.web.ts). */
export {}
