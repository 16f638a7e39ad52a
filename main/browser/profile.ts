import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { asList, isText, parseRecord } from '../../shared/json'
import type { Partition, Shell } from '../../shell/types'
import { isQuarantineName } from '../home/claims'
import { replaceFileSync } from '../../node/write-file-atomic'
import { CLOSED } from './navigation-guards'

const profileKey = (accountRoot: string): string =>
  createHash('sha256').update(resolve(accountRoot)).digest('hex').slice(0, 16)

/** The browser never forgets the passwords that it gave to sites by itself, so a cleared profile is left for good. */
const fileOf = (userData: string) => join(userData, 'browser-profiles.json')

function readLeft(userData: string): readonly string[] {
  try {
    const { left } = parseRecord(readFileSync(fileOf(userData), 'utf8')) ?? {}
    return asList(left).filter(isText)
  } catch {
    return []
  }
}

/**
 * Names the profiles that were cleared, for the shell to remove: a running browser would go on with the cookies
 * that it remembers.
 */
export const leftProfiles = readLeft

/**
 * Opens the storage that each account has in the browser. One that can't be named again when the app starts anew
 * lives in memory alone.
 */
export function openProfiles(
  shell: Pick<Shell, 'partition'>,
  userData: string,
  closedPorts: () => readonly number[],
): (accountRoot: string) => Partition {
  const open = new Map<string, Partition>()
  const left = new Set(readLeft(userData))

  const openNext = (key: string, persistent: boolean): Partition => {
    let name = `browser-${key}`
    for (let count = 2; left.has(name); count += 1) name = `browser-${key}-${count}`
    const partition = shell.partition(name, { persistent })
    return {
      ...partition,
      async clear(what) {
        await partition.clear(what)
        left.add(name)
        open.delete(key)
        if (persistent) replaceFileSync(fileOf(userData), JSON.stringify({ left: [...left] }))
      },
    }
  }
  return (accountRoot) => {
    const key = profileKey(accountRoot)
    const profile = open.get(key) ?? openNext(key, !isQuarantineName(basename(accountRoot)))
    open.set(key, profile)
    // The local server may have moved to another port.
    profile.close({ ...CLOSED, ports: closedPorts() })
    return profile
  }
}
