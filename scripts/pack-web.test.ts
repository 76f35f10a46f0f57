import { expect, test } from 'vitest'
import { keepUsedIcons } from '@/scripts/pack-web'

test('the icon font keeps the icons that any script names, however the build wrote them', () => {
  const others = Array.from({ length: 1_000 }, (_, at) => `"other-${at}":${57344 + at}`)
  const texts = new Map([
    ['start.js', `a.exports={add:61699,"alarm-outline":62e3,home:62001,${others}};f("add")`],
    ['screens.js', `x?'alarm-outline':"other-7";const home=1`],
  ])
  expect(keepUsedIcons(texts)).toBe(String.fromCodePoint(61699, 62000, 57351))
  expect(texts.get('start.js')).toBe('a.exports={"add":61699,"alarm-outline":62e3,"other-7":57351};f("add")')
})
