import { cpSync, mkdtempSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lastServer, rememberServer } from './last-server'
import { serverOwnerSecret } from './owner'

test('the copy of an open home leaves the server of the first one alone', () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-copied-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [home, renamed, copy] = ['home', 'renamed', 'copy'].map((name) => join(folder, name))
  const goTo = (place = '') => vi.stubEnv('BRISEL_DEV_HOME', place)
  goTo(home)
  const secret = serverOwnerSecret()
  rememberServer({ port: 4000, pid: 7 })
  renameSync(home ?? '', renamed ?? '')
  cpSync(renamed ?? '', copy ?? '', { recursive: true })
  goTo(copy)
  expect(lastServer()).toBeNull()
  expect(serverOwnerSecret()).not.toBe(secret)
  goTo(renamed)
  expect(lastServer()).toEqual({ port: 4000, pid: 7 })
  expect(serverOwnerSecret()).toBe(secret)
})
