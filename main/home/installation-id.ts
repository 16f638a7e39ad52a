import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import { replaceFileSync } from '../../node/write-file-atomic'
import { briselHome } from './brisel-home'
import { makePrivateFolder } from './claims'

let known: { readonly home: string; readonly id: string } | undefined

/** Names this device and nobody on it. The names of its own access keys hold it. */
export function getInstallationId(): string {
  const home = briselHome()
  if (known?.home !== home) known = { home, id: readId(home) ?? createId(home) }
  return known.id
}

const fileIn = (home: string) => join(home, '.installation_id')

function readId(home: string): string | null {
  try {
    const id = readFileSync(fileIn(home), 'utf8').trim().slice(0, 16)
    return /^[0-9a-f]{16}$/.test(id) ? id : null
  } catch {
    return null
  }
}

function createId(home: string): string {
  const id = randomBytes(8).toString('hex')
  try {
    makePrivateFolder(home)
    replaceFileSync(fileIn(home), `${id}\n`)
  } catch (error) {
    const event = 'installation_id_could_not_persist_device_id_to_s'
    diagnostic('main.installation-id', 'WARNING', event, error)
  }
  return id
}
