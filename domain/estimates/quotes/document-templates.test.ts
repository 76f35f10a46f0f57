import { describe, expect, it, test } from 'vitest'
import {
  fillTemplate,
  repeatExamples,
  templateSlots,
  unfilledPlaceholders,
} from '@/domain/estimates/quotes/document-templates'
import { missingFields, parsePlaceholder, placeholderFields, slugOf } from '@/domain/estimates/quotes/placeholders'

test('a label stands for a key', () => {
  expect(['Client name', 'GST (10%) | optional', 'Total (incl. GST)', 'Café no.', '—'].map(slugOf)).toEqual([
    'client_name',
    'gst_10',
    'total_incl_gst',
    'caf_no',
    '',
  ])
})

test.each([
  [' Site access | ask: How do we get in? ', 'ask', 'How do we get in?'],
  ['Size | optional | write', 'write', null],
  ['Size | write long | Optional', 'optional', null],
  ['Size | asking', 'required', null],
  ['Size | By hand | whatever', 'by_hand', null],
  ['Size | ASK me', 'ask', 'me'],
])('the placeholder [%s] is %s', (body, mode, guidance) => {
  expect(parsePlaceholder(body)).toMatchObject({ raw: body.trim(), mode, guidance })
})

it('lists each field once, in its strongest mode', () => {
  const html = '[Date][Name | optional][Date | optional][Date | write: long form][Name | by hand][ | ask]'
  expect(placeholderFields(html).map(({ slug, mode }) => [slug, mode])).toEqual([
    ['date', 'write'],
    ['name', 'optional'],
  ])
  expect(missingFields(html).map(({ slug }) => slug)).toEqual(['date'])
})

describe('filling', () => {
  test.each([
    [
      'a value is no markup',
      '<p>[Name]</p>',
      { name: '<b>A & "B"</b>' },
      '<p>&lt;b&gt;A &amp; &quot;B&quot;&lt;/b&gt;</p>',
    ],
    ['a value is no placeholder', '[Name] [Job]', { name: '[Job]', job: 'J1' }, '&#91;Job&#93; J1'],
    ['a value is no pattern', '[Name]', { name: "$& $1 $' O'Brien" }, "$&amp; $1 $' O'Brien"],
    ['an apostrophe stays in an attribute', `<i title="[Name]">`, { name: "O'Brien" }, `<i title="O'Brien">`],
    ['a value ends no attribute', "<i title='[Name]'>", { name: "' onclick='x" }, "<i title='&#39; onclick=&#39;x'>"],
    ['a value adds no attribute', '<i title=[Name]>', { name: 'x onclick=y' }, '<i title=x&#32;onclick&#61;y>'],
    [
      'nor between attributes',
      '<i id=a [Name]>[Name]',
      { name: 'x onclick=y' },
      '<i id=a x&#32;onclick&#61;y>x onclick=y',
    ],
    [
      'nor after a ">" in an earlier one',
      `<i alt="a > b" title='[Name]' id=[Name]>`,
      { name: "' onclick=x" },
      `<i alt="a > b" title='&#39; onclick=x' id=&#39;&#32;onclick&#61;x>`,
    ],
    ['an attribute left blank takes none', '<i title=[Name | optional] id=a>', {}, '<i title="" id=a>'],
    ['but for what stands before it', '<i title=[Name][Job | optional]>', { name: 'x' }, '<i title=x>'],
    ['a sign is no tag', 'a < b [Name]', { name: "O'Brien" }, "a < b O'Brien"],
    ['but a blank after it is left without a trace', 'a < b [Name | optional]', {}, 'a < b '],
    ['an apostrophe stays in a comment', '<!-- [Name] -->', { name: "O'Brien" }, "<!-- O'Brien -->"],
    ['a label is looked up among the own keys only', '[Constructor]', {}, '[Constructor]'],
    ['zero is a value', '[Count]', { count: 0 }, '0'],
    ['a list is none', '[Lines | optional]', { lines: [] }, '[Lines | optional]'],
    ['a blank can be found again', 'a [Contact | optional] b', { contact: '' }, 'a <!--ph:Contact | optional--> b'],
    ['a blank that would break the comment', '[A--B | optional]', {}, ''],
    ['markup between brackets', '[a <b>[Name]</b>]', { name: 'N' }, '[a <b>N</b>]'],
  ])('%s', (_, html, data, filled) => {
    expect(fillTemplate(html, data)).toBe(filled)
  })

  it('keeps what an attribute was before it lost a placeholder, once', () => {
    const filled = fillTemplate('<a class="x" href="mailto:[Email | optional]">', {})
    expect(filled).toBe('<a class="x" href="mailto:" data-ph-href="mailto:&#91;Email | optional&#93;">')
    expect(fillTemplate(filled, { email: 'a@example.com' })).toBe(filled)
    expect(fillTemplate('<a id="[Id | optional]" title="a > b">', {})).toBe(
      '<a id="" title="a > b" data-ph-id="&#91;Id | optional&#93;">',
    )
    expect(fillTemplate(`<a title='5" pipe' id="[Id | optional]">`, {})).toBe(
      `<a title='5" pipe' id="" data-ph-id="&#91;Id | optional&#93;">`,
    )
    expect(fillTemplate('<img alt="[Alt | optional]"/>', {})).toBe(
      '<img alt="" data-ph-alt="&#91;Alt | optional&#93;"/>',
    )
  })

  it('says what a filled document lacks', () => {
    const filled = fillTemplate('[Client name] [Notes | by hand] [ Size | ask: how big? ] [Client name]', {})
    expect(unfilledPlaceholders(filled)).toEqual(['Client name', 'Size | ask: how big?'])
  })
})

describe('repeating blocks', () => {
  const row = '<tr data-repeat="lines"><td>[What] [Job]</td></tr>'

  test.each([
    ['one copy per entry', { lines: [{ what: 'A' }, { what: 'B' }] }, '<tr><td>A J1</td></tr>\n<tr><td>B J1</td></tr>'],
    ['no entries', { lines: [] }, ''],
    ['no list', { lines: 'text' }, ''],
    ['no key', {}, ''],
    ['an entry goes before the record', { lines: [{ what: 'A', job: 'J2' }] }, '<tr><td>A J2</td></tr>'],
  ])('%s', (_, data, filled) => {
    expect(fillTemplate(`<table>${row}</table>`, { job: 'J1', ...data })).toBe(`<table>${filled}</table>`)
  })

  it('looks a nested list up in the entry, then in the record', () => {
    const html = '<div data-repeat="sections">[Name]:<div data-repeat="lines"><div>[What]</div></div>.</div>[Name]'
    const sections = [{ name: 'A' }, { name: 'B', lines: null }, { name: '[What]', lines: [{ what: 'own' }] }]
    expect(fillTemplate(html, { sections, lines: [{ what: 'all' }], name: 'End' })).toBe(
      [
        '<div>A:<div><div>all</div></div>.</div>',
        '<div>B:.</div>',
        '<div>&#91;What&#93;:<div><div>own</div></div>.</div>End',
      ].join('\n'),
    )
  })

  it('leaves a block without an end, and all blocks after it, but fills their fields', () => {
    expect(fillTemplate(`<p data-repeat="lines">[Job]${row}`, { job: 'J1', lines: [{ what: 'A' }] })).toBe(
      '<p data-repeat="lines">J1<tr data-repeat="lines"><td>[What] J1</td></tr>',
    )
  })

  it('ends a block at its own closing tag, whatever begins with the same letters', () => {
    const html = '<tr data-repeat="lines"><track></track><TR></TR >[What]</tr >[What]'
    expect(fillTemplate(html, { lines: [{ what: 'A' }] })).toBe('<tr><track></track><TR></TR >A</tr >[What]')
  })

  it('stops after 500 blocks', () => {
    const filled = fillTemplate('<i data-repeat="lines">x</i>'.repeat(501), { lines: [{}] })
    expect(filled).toBe(`${'<i>x</i>'.repeat(500)}<i data-repeat="lines">x</i>`)
  })

  it('describes fields and blocks for whoever offers them', () => {
    const html =
      '[Job]<div data-repeat="sections">[Name][Note | optional]<p data-repeat="lines">[What][What | optional]</p></div><p data-repeat="terms">[Term]</p><b data-repeat="open">'
    expect(templateSlots(html)).toEqual({
      fields: ['job', 'name', 'note', 'what', 'term'],
      repeats: ['sections', 'lines', 'terms', 'open'],
    })
    expect(repeatExamples(html)).toEqual([
      { name: 'sections', fields: ['name', 'note'], required: ['name'], nested: false },
      { name: 'lines', fields: ['what'], required: ['what'], nested: true },
      { name: 'terms', fields: ['term'], required: ['term'], nested: false },
    ])
  })
})
