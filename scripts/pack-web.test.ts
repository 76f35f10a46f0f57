import { expect, test } from 'vitest'
import { cutStart, joinScripts, keepUsedIcons, withOwnSize } from '@/scripts/pack-web'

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

test('a script keeps its name only as long as its text, and so do those that fetch it', () => {
  const folder = '/_expo/static/js/web/'
  const fetches = (name: string) => `{"0":1,"paths":{"1":"${folder}${name}"}}`
  const join = (common: string, runtime = 'runtime') =>
    joinScripts(
      new Map([
        ['__common-1.js', common],
        ['__expo-metro-runtime-1.js', `${runtime}\n__d(0,1,[]);\n__d('${'x'.repeat(50_000)}',2,[]);`],
        ['entry-1.js', `__d(0,3,${fetches('leads-1.js')});\n__r(2);\n__r(3);`],
        ['leads-1.js', `__d(0,4,${fetches('plans-1.js')});`],
        ['plans-1.js', `__d('${'x'.repeat(200_000)}',5,${fetches('leads-1.js')});`],
      ]),
      '__common-1.js __expo-metro-runtime-1.js entry-1.js',
    ).scripts
  const before = join('common')
  expect(join('common')).toEqual(before)
  for (const [next, kept] of [
    [join('Common'), 1],
    [join('common', 'Runtime'), 3],
  ] as const) {
    const both = [...next].filter(([address]) => before.has(address))
    expect(both).toHaveLength(kept)
    for (const [address, text] of both) expect(text).toBe(before.get(address))
  }
  const named = [...before.values()].flatMap((text) => text.match(/\/_expo[^"]+/g) ?? [])
  expect(named.filter((address) => !before.has(address))).toEqual([])
  expect(named).toHaveLength(3)
})

test('the pages of two builds differ in size', () => {
  const sizes = ['/start-1f.js', '/start-2f.js', '/start-3f.js'].map((names) => withOwnSize(names).length)
  expect(new Set(sizes).size).toBe(3)
})
