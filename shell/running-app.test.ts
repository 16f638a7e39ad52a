import { cpSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { claimFolder } from './running-app'

test('the first app of a folder hears of the later ones, until it leaves', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'brisel-running-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  // What an app left that was killed.
  writeFileSync(join(folder, 'running'), '1 words')
  let calls = 0
  const leave = await claimFolder(folder, () => (calls += 1))
  expect(await claimFolder(folder, () => {})).toBeNull()
  expect(await claimFolder(folder, () => {})).toBeNull()
  const copy = `${folder}-copy`
  cpSync(folder, copy, { recursive: true })
  onTestFinished(() => rmSync(copy, { recursive: true }))
  const leaveCopy = await claimFolder(copy, () => {})
  expect(leaveCopy).not.toBeNull()
  leaveCopy?.()
  expect(calls).toBe(2)
  leave?.()
  const leaveToo = await claimFolder(folder, () => {})
  expect(leaveToo).not.toBeNull()
  leaveToo?.()
})
