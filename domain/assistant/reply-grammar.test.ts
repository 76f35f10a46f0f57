import { expect, test } from 'vitest'
import {
  answeredQuestions,
  decodeEntities,
  formatChoiceAnswers,
  parseMessage,
  type ReplyBlock,
  stripSummaryTags,
  toolLabel,
  withoutHalfTag,
} from '@/domain/assistant/reply-grammar'

const id = (number: number) => `0000000a-0000-4000-8000-${String(number).padStart(12, '0')}`
const text = (words: string): ReplyBlock => ({ type: 'text', text: words })
const thinking = (words: string, open = false): ReplyBlock => ({ type: 'thinking', text: words, open })
const plan = (words: string, open = false): ReplyBlock => ({ type: 'plan', text: words, open })
const card = (kind: string, label: string): ReplyBlock => ({ type: 'card', kind, label })
const phoneCard = (kind: 'tasks' | 'draft' | 'project', ids: string[], title: string | null = null): ReplyBlock => ({
  type: 'phone-card',
  kind,
  ids,
  title,
})
const call = (name: string, done = true, ok = true, callId = name) => ({ id: callId, name, done, ok })
const tools = (...calls: ReturnType<typeof call>[]): ReplyBlock => ({ type: 'tools', calls })
const choice = (more: object = {}): ReplyBlock => ({
  type: 'choice',
  id: 'a',
  question: 'Which?',
  kind: 'single',
  options: ['x', 'y'],
  ...more,
})
const email = (draft: unknown) => `<email-draft b64="${Buffer.from(JSON.stringify(draft)).toString('base64')}" />`
const WRENCH = '\u{1F527}'

test.each<[string, string, ReplyBlock[]]>([
  ['nothing', '', []],
  ['only white space', ' \n ', []],
  ['thinking and its answer', '<think>Hm.</think>Yes.', [thinking('Hm.'), text('Yes.')]],
  ['thinking that never ends', 'A<think>Hm <choice id="a"', [text('A'), thinking('Hm <choice id="a"', true)]],
  ['two thoughts in a row', '<think>One.</think><think>Two.</think>', [thinking('One.Two.')]],
  ['a thought inside a plan', '<plan-summary>1. <think>x</think></plan-summary>', [plan('1. <think>x</think>')]],
  ['a plan that never ends', '<plan-summary>1. Dig', [plan('1. Dig', true)]],
  ['a document', 'A<doc-html><p>x</p></doc-html>B', [text('A'), card('doc-html', 'Document updated'), text('B')]],
  ['a document that never ends', 'A<doc-html><p>x</p>', [text('A')]],
  ['the end of a document alone', '</doc-html>', [card('doc-html', 'Document updated')]],
  ['text around a control tag', 'A <viewer3d-command do="spin" /> B', [text('A  B')]],
  ['a tag without a space', 'A <choice/> B', [text('A <choice/> B')]],
  ['a strange tag after a known one', '<status x="1" /><span a="b">gone</span> too<think>', []],
  ['a strange tag inside text', 'A <span a="b">stays</span>', [text('A <span a="b">stays</span>')]],
  [
    'a known tag never closed, at the start',
    '<file-download url="/a">and all this',
    [{ type: 'download', url: '/a', filename: 'Download', format: '' }],
  ],
  ['a question', '<choice id="a" question="Which?" options="x| y |" />', [choice()]],
  [
    'the same question again',
    '<choice id="a" question="Which?" options="x|y" /><choice id="a" question="B" options="z" />',
    [choice()],
  ],
  ['a question without options', '<choice id="a" question="Which?" options=" | " />', []],
  ['a question for a day', '<choice id="a" question="Which?" type="date" />', [choice({ kind: 'date', options: [] })]],
  ['single quotes', '<choice id=\'a\' question="Which?" options="x" />', []],
  ['an attribute with entities', '<todo-list title="&quot;A&quot; &amp;lt; B" />', [card('todo-list', '"A" &lt; B')]],
  ['a labelled card without a title', '<scope-card />', [card('scope-card', 'Scope of works')]],
  [
    'a section of an estimate',
    '<section-card section_name="Roof" total="1200.5" line_count="x" status="committed" />',
    [{ type: 'section', name: 'Roof', number: 0, total: 1200.5, lines: Number.NaN, committed: true }],
  ],
  [
    'tools in a row, one failing',
    '<tool-call id="1" name="a" /> <tool-call id="2" /><tool-done id="1" ok="false" />x<tool-done id="9" />',
    [tools(call('a', true, false, '1'), call('tool', false, true, '2')), text('x')],
  ],
  [
    'a tool line of old',
    `${WRENCH} *Using tool: read plans *Done`,
    [tools(call('read plans', true, true, 'read plans ')), text('Done')],
  ],
  [
    'three ways to write a phone card',
    `<phone-card kind="tasks" ids="${id(1)}, x,${id(2)}" title="Due"></phone-card>` +
      `<phone-card kind="project" id="${id(3)}"><phone-card kind="project" ids="${id(3)}" />`,
    [phoneCard('tasks', [id(1), id(2)], 'Due'), phoneCard('project', [id(3)])],
  ],
  [
    'ten tasks',
    `<phone-card kind="tasks" ids="${Array.from({ length: 10 }, (_, at) => id(at)).join()}" />`,
    [
      phoneCard(
        'tasks',
        Array.from({ length: 8 }, (_, at) => id(at)),
      ),
    ],
  ],
  ['cards of nothing', `<phone-card kind="tasks" ids="7" /><phone-card kind="constructor" ids="${id(1)}" />`, []],
  ['a drafted e-mail on a task', email({ task_id: id(1), body: 'Grüße' }), [phoneCard('draft', [id(1)])]],
  ['a drafted e-mail on no sound task', email({ task_id: 7 }), []],
  [
    'a drafted e-mail alone',
    `${email({})}<email-draft b64="%" />`,
    [card('email-draft', 'Email draft'), card('email-draft', 'Email draft')],
  ],
])('%s', (_, reply, blocks) => {
  expect(parseMessage(reply)).toEqual(blocks)
})

test('while a reply streams, a tag that is half there is not shown', () => {
  const reply = 'Sizes 1 < 2. <choice id="a" question="Which?" options="x|y" />'
  const shown = Array.from(reply, (_, at) => parseMessage(reply.slice(0, at + 1), true))
  const words = new Set(shown.flatMap((blocks) => blocks.flatMap((block) => (block.type === 'text' ? block.text : []))))
  expect([...words].filter((word) => word.includes('<c'))).toEqual([])
  expect(shown.at(-1)).toEqual([text('Sizes 1 < 2. '), choice()])
  expect(parseMessage('A <cho')).toEqual([text('A <cho')])
})

test.each([
  ['Which? <choice id="a" question="Span > 3', 'Which? '],
  ['Which? <status a="b" /> <cho', 'Which? <status a="b" /> '],
  ['<think>Hm.</thi', '<think>Hm.'],
  ['Which? <', 'Which? '],
  ['Where the span is <min take 90 mm. Do not pour', 'Where the span is <min take 90 mm. Do not pour'],
  ['Bolts <M12', 'Bolts <M12'],
  ['A <status of things> is kept', 'A <status of things> is kept'],
])('the reply %j that broke off keeps all but half a tag', (reply, kept) => {
  expect(withoutHalfTag(reply)).toBe(kept)
})

test('answers become the next message, and are found in it again', () => {
  const answers = [
    { question: 'Which?', selected: ['x', 'y'], custom: 'both' },
    { question: 'When?', selected: [], custom: '' },
    { question: 'Who?', selected: [], custom: 'Kim' },
  ]
  const content = formatChoiceAnswers(answers, ' Thanks ')
  expect(content).toBe('**Which?** x, y (both)\n**Who?** (Kim)\n\nThanks')
  expect(formatChoiceAnswers([], 'Hi')).toBe('Hi')
  const messages = [
    { role: 'user', content },
    { role: 'assistant', content: '**Not mine** x' },
  ]
  expect(answeredQuestions(messages)).toEqual(new Set(['Which?', 'Who?']))
})

test('words are cleaned', () => {
  expect(decodeEntities('&amp;lt; &lt;b&gt; &#39;&apos;')).toBe("&lt; <b> ''")
  expect(toolLabel('mcp__jobs__list_open_tasks')).toBe('List open tasks')
  expect(toolLabel('read-plans')).toBe('Read plans')
  expect(
    stripSummaryTags(
      'A<Thinking a="b">\nx</thinking>\n\n\n\nB<invoke name="c">C</parameter> <thought-summary>y</thought-summary>D',
    ),
  ).toBe('A\n\nBC D')
})
