import { expect, test } from 'vitest'
import { compareNames } from './compare-names'

test('numbers in names count as numbers', () => {
  const names = ['Week 10', 'week 2', 'Äpfel', 'Zebra', 'Week 1']
  expect(names.toSorted(compareNames)).toEqual(['Äpfel', 'Week 1', 'week 2', 'Week 10', 'Zebra'])
})
