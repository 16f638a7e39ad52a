/*
 * Sends values of many kinds through toText and fromText and expects equal ones, then expects a
 * function to be refused.
 */
import { expect, test } from 'vitest'
import { fromText, toText } from './value-text'

test('what a database holds comes back as it was', () => {
  // The list holds kind names as plain strings, which must not be read as tags.
  const value = {
    list: ['list', ['date'], null, undefined, -1.5, Number.NaN, 2n ** 70n],
    day: new Date(0),
    noDay: new Date(Number.NaN),
    pattern: /a"b/giu,
    map: new Map<unknown, unknown>([[1, new Set(['x'])]]),
    bytes: new Uint8Array([0, 200, 255]).buffer,
    part: new Uint16Array([1, 2, 65_535]).subarray(1),
  }
  expect(fromText(toText(value))).toEqual(value)
  expect(() => toText({ name: () => 'x' })).toThrow('This cannot be kept.')
})
