import { expect, it } from 'vitest'
import { parseAuAddress, parseAuAddressDetailed, stateForPostcode } from '@/domain/finance/tpar/au-address'

const noEnding = 'it does not end in a state and four-digit postcode (for example "Brisbane QLD 4000")'
const putComma = 'the suburb could not be told apart from the street — put a comma before the suburb'

it.each([
  ['12 Example Street Sampleton QLD 4000', '12 EXAMPLE STREET||SAMPLETON|QLD|4000'],
  ['12 Example Street, Sampleton, QLD, 4000', '12 EXAMPLE STREET||SAMPLETON|QLD|4000'],
  ['12 Example Street\r\nSampleton queensland 4000, Australia', '12 EXAMPLE STREET||SAMPLETON|QLD|4000'],
  ['12 Example Street Sampleton Qld. 4000 AU.', '12 EXAMPLE STREET||SAMPLETON|QLD|4000'],
  ['12 Example St. Mount Sampleton 4000', '12 EXAMPLE ST.||MOUNT SAMPLETON|QLD|4000'],
  ['Unit 3, 12 Example Street, Sampleton QLD 4000', 'UNIT 3 12 EXAMPLE STREET||SAMPLETON|QLD|4000'],
  ['1 The Avenue Road Grove Hill Western  Australia 6000', '1 THE AVENUE ROAD GROVE||HILL|WA|6000'],
  ['PO Box 123 Sampleton QLD 4000', 'PO BOX 123||SAMPLETON|QLD|4000'],
  ['P.O.Box 9 Sampleton 4000', 'P.O.BOX 9||SAMPLETON|QLD|4000'],
  ['Locked Bag 12a Sampleton 4000', 'LOCKED BAG 12A||SAMPLETON|QLD|4000'],
  ['1 High St, Sampleton ACT 2620', '1 HIGH ST||SAMPLETON|ACT|2620'],
  ['1 High St, Sampleton QLD 0100', '1 HIGH ST||SAMPLETON|QLD|0100'],
  [
    `${'a'.repeat(30)}, ${'b'.repeat(20)}, c, Sampleton 4000`,
    `${'A'.repeat(30)}|${'B'.repeat(20)} C|SAMPLETON|QLD|4000`,
  ],
])('reads %s', (text, expected) => {
  const { address, problem } = parseAuAddressDetailed(text)
  expect(problem).toBeNull()
  expect([address?.line1, address?.line2, address?.suburb, address?.state, address?.postcode].join('|')).toBe(expected)
})

it.each([
  [null, 'there is no address'],
  ['住所', 'there is no address'],
  ['12 Example St, Sampleton QLD', 'it has no four-digit postcode'],
  ['12 Example St, Sampleton', noEnding],
  ['12 Example St, Sampleton, South Australia', noEnding],
  ['12 Example St, Sampleton 12345', noEnding],
  ['12 Example St, Sampleton 0100', 'postcode 0100 is not an Australian postcode'],
  ['12 Example St, Sampleton NSW 4000', 'postcode 4000 is in QLD, not NSW'],
  [', QLD 4000', 'it has no suburb'],
  ['Sampleton QLD 4000', 'it has a suburb but no street address or PO box'],
  ['12 Example Sampleton QLD 4000', putComma],
  ['PO Box 123 QLD 4000', putComma],
  [
    `1 High St, ${'a'.repeat(28)} 4000`,
    `the suburb "${'a'.repeat(28)}" is longer than the 27 characters the ATO allows`,
  ],
  [`${'a'.repeat(39)}, Sampleton 4000`, 'the street address is longer than 38 characters on one line'],
  [
    `a, ${'b'.repeat(39)}, Sampleton 4000`,
    'the street address is longer than the two 38-character lines the ATO allows',
  ],
])('says why it cannot read %s', (text, problem) => {
  expect(parseAuAddressDetailed(text)).toEqual({ address: null, problem })
  expect(parseAuAddress(text)).toBeNull()
})

it.each([
  ['0200', 'ACT'],
  ['2600', 'ACT'],
  ['2619', 'NSW'],
  ['2900', 'ACT'],
  ['0800', 'NT'],
  ['8001', 'VIC'],
  ['9999', 'QLD'],
  ['0500', null],
  ['400', null],
  ['four', null],
])('finds the state of %s', (postcode, state) => {
  expect(stateForPostcode(postcode)).toBe(state)
})
