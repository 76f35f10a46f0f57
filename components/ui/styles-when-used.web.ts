import { StyleSheet } from 'react-native'

/**
 * A browser gets rules made of each style. All of them at the start, most for what isn't on the screen yet, would hold up
 * the first words. So they are made when a style is first used. This runs before any file with styles (metro.config.js).
 */

const makeRules = StyleSheet.create

function createWhenUsed<Styles extends object>(styles: Styles): Styles {
  for (const [name, style] of Object.entries(styles)) {
    Object.defineProperty(styles, name, {
      configurable: true,
      enumerable: true,
      get() {
        Object.defineProperty(styles, name, { value: style })
        makeRules({ [name]: style })
        return style
      },
    })
  }
  return styles
}

Object.assign(StyleSheet, { create: createWhenUsed })
