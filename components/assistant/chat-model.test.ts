import { expect, test } from 'vitest'
import type { Nudge } from '@/client/nudges'
import { greeting, offeredNudges, openingQuestion } from '@/components/assistant/chat-model'

test.each([
  ['11:59', 'Sam', 'Good morning, Sam.'],
  ['12:00', null, 'Good afternoon.'],
  ['18:00', 'Sam', 'Good evening, Sam.'],
])('at %s', (time, name, words) => expect(greeting(new Date(`2026-03-10T${time}:00`), name)).toBe(words))

const nearest = { project: { id: 'here', name: 'Kedron', status: null }, distanceM: 20 }
const nudge = (key: string): Nudge => ({ key, text: key, prompt: key, tone: 'green' })

test.each([
  [null, null, 'What are we working on today?', ['site', 'urgent']],
  [null, nearest, "You're at Kedron. What do you need?", ['site', 'urgent']],
  [{ id: 'here', name: null }, nearest, 'What do you need on this job?', ['site', 'urgent']],
  [{ id: 'there', name: 'Wynnum' }, nearest, 'What do you need on Wynnum?', ['urgent']],
])('about %j, standing at %j', (focus, place, question, keys) => {
  expect(openingQuestion(focus, place).join('')).toBe(question)
  const offered = offeredNudges(focus, { nearest: place, site: nudge('site'), urgent: nudge('urgent') })
  expect(offered.map(({ key }) => key)).toEqual(keys)
})
