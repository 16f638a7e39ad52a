/*
 * Checks that an account keeps its profile until it is cleared and then gets the next name, also
 * after a new start. A stub stands in for the shell and marks lasting partitions with a prefix;
 * the list of cleared names is really written to a temporary folder.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Partition } from '../../shell/types'
import { leftProfiles, openProfiles } from './profile'

test('Each account has a profile of its own, and another once it has been cleared', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'brisel-profiles-'))
  const shell = {
    partition: (name: string, { persistent }: { readonly persistent: boolean }) =>
      ({
        name: persistent ? `persist:${name}` : name,
        close: () => undefined,
        clear: async () => undefined,
      }) as unknown as Partition,
  }
  // Each call reads the list from the folder anew, as a fresh start of the app would.
  const start = () => openProfiles(shell, userData, () => [])
  const open = start()
  const ann = open('/home/.brisel/accounts/ann')
  expect(ann.name).toMatch(/^persist:browser-[\da-f]{16}$/)
  expect(open('/home/.brisel/accounts/ann')).toBe(ann)
  const bob = open('/home/.brisel/accounts/bob')
  expect(bob.name).not.toBe(ann.name)
  expect(open('/home/.brisel/accounts/_unresolved-0a1b2c3d').name).toMatch(/^browser-/)

  await ann.clear(['cookies'])
  const next = open('/home/.brisel/accounts/ann')
  expect(next.name).toBe(`${ann.name}-2`)
  // The list holds names as the shell was given them, without the stub's prefix.
  expect(leftProfiles(userData)).toEqual([ann.name.replace('persist:', '')])
  expect(start()('/home/.brisel/accounts/ann').name).toBe(next.name)
  expect(start()('/home/.brisel/accounts/bob').name).toBe(bob.name)
  rmSync(userData, { recursive: true })
})
