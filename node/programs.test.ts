/*
 * Checks how arguments are quoted for a batch file on Windows, which of them are refused, and that
 * other programs get theirs unchanged.
 */
import { expect, test } from 'vitest'
import { startable } from './programs'

test('a batch file gets its arguments as texts that no interpreter reads as commands', () => {
  const uv = 'C:\\Users\\Ann Lee\\uv.cmd'
  const { args, options } = startable(uv, ['>=3.12,<3.14', 'a & calc', 'C:\\x y\\'], 'win32')
  // The last argument ends in a backslash, which is doubled so that it does not guard the closing
  // quote.
  expect(args.at(-1)).toBe(`""${uv}" ">=3.12,<3.14" "a & calc" "C:\\x y\\\\""`)
  expect(options).toEqual({ windowsVerbatimArguments: true })
  for (const escape of ['" & calc & "', '%PATH%', 'a\ncalc'])
    expect(() => startable(uv, [escape], 'win32')).toThrow('cannot be given')
  const plain = { file: 'uv.exe', args: ['%PATH%'], options: {} }
  expect(startable('uv.exe', ['%PATH%'], 'win32')).toEqual(plain)
})
