/*
 * Checks that overrides reach the install as a file in a private folder that lasts only as long as
 * the callback.
 */
import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { withUvOverrides } from './overrides'

it('lends overrides in a folder that nobody else can prepare', async () => {
  expect(await withUvOverrides([], async (env) => env)).toEqual({})
  const path = await withUvOverrides(['a @ b', 'c'], async ({ UV_OVERRIDE = '' }) => {
    expect(readFileSync(UV_OVERRIDE, 'utf8')).toBe('a @ b\nc\n')
    // The mask leaves the permission bits and drops the file type.
    expect(statSync(join(UV_OVERRIDE, '..')).mode & 0o777).toBe(0o700)
    return UV_OVERRIDE
  })
  expect(() => statSync(path)).toThrow()
})
