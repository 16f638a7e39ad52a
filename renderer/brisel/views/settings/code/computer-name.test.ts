import { expect, test } from 'vitest'
import {
  computerSummary,
  isLoopbackOrigin,
  lastSeenText,
  sanitizeComputerName,
  setupCommand,
} from './computer-name'

test.each([
  ['  -- Büro  PC #2!  ', 'Büro PC 2'],
  ['###', ''],
  ['a"b$c`d\\e\nf', 'abcdef'],
  [`${'x'.repeat(119)}e\u0301`, 'x'.repeat(119)],
])('%j is called %j', (typed, name) => expect(sanitizeComputerName(typed)).toBe(name))

test.each(['http://127.0.0.1:1', 'http://127.10.0.2', 'http://localhost', 'http://[::1]:5'])(
  '%s is reached from here alone',
  (origin) => expect(isLoopbackOrigin(origin)).toBe(true),
)

test('a command is shown only where it can be run, and does what it says', () => {
  const origin = 'https://code.example'
  expect(setupCommand(origin, 'K7', 'Büro')).toBe(
    'brisel-code-runtime --server "https://code.example" --code "K7" --name "Büro"',
  )
  expect(setupCommand('http://0.0.0.0', 'K7', 'x')).not.toBe('')
  expect(setupCommand('http://localhost', 'K7', 'x')).toBe('')
  expect(setupCommand(origin, 'K7"; rm x', 'x')).toBe('')
})

test('a computer tells what it is and when it was seen', () => {
  const capabilities = {
    platform: 'darwin',
    architecture: 'arm64',
    runtime_version: 'brisel-code-runtime-0.9.4',
  }
  expect(computerSummary({ capabilities })).toBe('macOS · Apple silicon · Runtime 0.9.4')
  expect(computerSummary({})).toBe('Linux')
  const seen = (seconds: number) => lastSeenText(new Date(0).toISOString(), seconds * 1000)
  expect([19, 59, 90, 7200].map(seen)).toEqual(['just now', '59s ago', '1m ago', '2h ago'])
})
