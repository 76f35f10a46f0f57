import { expect, test } from 'vitest'
import { cutStart, keepUsedIcons } from '@/scripts/pack-web'

test('the icon font keeps the icons that any script names, however the build wrote them', () => {
  const others = Array.from({ length: 1_000 }, (_, at) => `"other-${at}":${57344 + at}`)
  const texts = new Map([
    ['start.js', `a.exports={add:61699,"alarm-outline":62e3,home:62001,${others}};f("add")`],
    ['screens.js', `x?'alarm-outline':"other-7";const home=1`],
  ])
  expect(keepUsedIcons(texts)).toBe(String.fromCodePoint(61699, 62000, 57351))
  expect(texts.get('start.js')).toBe('a.exports={"add":61699,"alarm-outline":62e3,"other-7":57351};f("add")')
})

test('the start is cut into scripts: each runs one module, with what it needs and what came before lacks', () => {
  const define = (id: number, needs: string, size = 10) => `__d(function(){'${'x'.repeat(size)}'},${id},${needs});`
  // biome-ignore format: a table reads better in lines of several words.
  const lines = [
    'runtime', define(1, '[2,3,4]', 60_000), define(2, '[]'), define(3, '{"0":2,"1":5,"paths":{"9":"/6-7.js"}}'),
    define(4, '[3]'), define(5, '[4]'), define(6, '[7]', 60_000), define(7, '[6]'), define(8, '[]'),
    '__r(8);', '__r(6);', '__r(4);', '__r(1);',
  ]
  const scripts = cutStart(lines.join('\n')).map((script) =>
    script.match(/^runtime|\d+(?=,[[{])|__r.*(?=\);$)/gm)?.join(' '),
  )
  expect(scripts).toEqual(['runtime 8 __r(8) 6 7 __r(6)', '4 3 2 5 __r(4) 1 __r(1)'])
})
