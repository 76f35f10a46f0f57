import { expect, test } from 'vitest'
import { documentEmail, documentTagline } from '@/domain/estimates/quotes/document-identity'

const templates = { doc_templates: { own: { tagline: 'Own' }, rfq: { tagline: 'Rfq' }, quote: { tagline: ' ' } } }

test.each([
  ['the profile first', { profile: { tagline: ' We\n build ' }, ...templates }, 'quote', 'We build'],
  ['the kind asked for', templates, 'own', 'Own'],
  ['another known kind', templates, 'quote', 'Rfq'],
  ['any kind', { doc_templates: { own: { tagline: 'Own' } } }, undefined, 'Own'],
  ['a short description', { profile: { description: 'd'.repeat(90) } }, 'quote', 'd'.repeat(90)],
  ['a long description', { profile: { description: 'd'.repeat(91) } }, 'quote', undefined],
  ['no settings', null, 'quote', undefined],
])('the tagline of a document: %s', (_, settings, kind, tagline) => {
  expect(documentTagline({ settings }, kind)).toBe(tagline)
})

test('the e-mail address of a document', () => {
  const documents = { email: 'docs@example.com' }
  expect(documentEmail({ settings: { profile: { email: ' me@example.com ' }, documents } })).toBe('me@example.com')
  expect(documentEmail({ settings: { profile: { email: ' ' }, documents } }, 'x@example.com')).toBe('docs@example.com')
  expect(documentEmail(null, 'x@example.com')).toBe('x@example.com')
  expect(documentEmail({})).toBeUndefined()
})
