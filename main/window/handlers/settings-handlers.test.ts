import { expect, test } from 'vitest'
import { mergeEnvLines } from './settings-handlers'

test.each([
  ['B=2\nA=0\n', 'A=1', 'B=2\nA=1\n'],
  ['', 'KEY=a=b=\n', 'KEY=a=b=\n'],
  ['# note\n\nA=1\n=x\nword\n', '', 'A=1\n'],
  ['A=1', 'A=', 'A=\n'],
])('%j with %j over it', (file, lines, merged) => {
  expect(mergeEnvLines(file, lines)).toBe(merged)
})
