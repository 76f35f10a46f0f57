/*
 * Checks that the line names crews, with a count only above one, and turns to the people when
 * there are no crews.
 */
import { expect, it } from 'vitest'
import { labourLine } from '@/domain/projects/diary-labour'

it.each([
  [[{ company_name: ' ', trade: 'Tiler', headcount: 2 }, { kind: 'own' }], [], 'Tiler ×2, Our crew'],
  [[{ workers: '1' }, 'nobody'], [{ name: 'Sam' }], 'Crew, Crew'],
  [[], [{ name: ' Sam ' }, { name: '' }, null], 'Sam'],
  [null, undefined, ''],
])('on site: %j and %j', (labour, people, line) => expect(labourLine(labour, people)).toBe(line))
