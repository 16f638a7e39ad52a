/**
 * A server that is replaced stays beside the new one until that has proved itself, and what is under way is
 * noted. So the old one comes back without a network, and also after the app was killed in the middle.
 */
import { existsSync, readFileSync } from 'node:fs'
import { copyFile, mkdir, rename, rm, symlink } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { diagnostic } from '../../../shared/diagnostics'
import { isRecord, isText, parseRecord } from '../../../shared/json'
import { briselHome } from '../../home/brisel-home'
import { groupRuns } from '../../server/launch/port-holders'
import { endGroup } from '../../../node/process-tree'
import { forgetServerCapability } from '../../server/launch/server-capability'
import { getBriselServerBinary } from '../../server/uv-paths'
import { replaceFileSync } from '../../../node/write-file-atomic'

/** What `uv` is asked to install. */
export type ServerRelease =
  /** From the package index; without a version its newest. */
  | { readonly from: 'index'; readonly version: string | null }
  | { readonly from: 'git'; readonly brisel: string; readonly vekko: string }

interface Note {
  /** The folder that holds the installed server. */
  readonly environment: string
  readonly previous: ServerRelease
  /** Leads the processes of the installation. */
  readonly installer?: number
  /** The new server stands whole. Whether it works is not known yet. */
  readonly isInstalled?: boolean
}

/** A leftover installation may still put the old server back by itself. */
const INSTALLER_GRACE_MS = 5000

const path = () => join(briselHome(), 'server-update.json')

function readNote(): Note | null {
  let record
  try {
    record = parseRecord(readFileSync(path(), 'utf8'))
  } catch {
    return null
  }
  const { environment, previous, installer, isInstalled } = record ?? {}
  if (!isText(environment) || !isRelease(previous)) return null
  return {
    environment,
    previous,
    ...(typeof installer === 'number' && { installer }),
    isInstalled: isInstalled === true,
  }
}

function isRelease(value: unknown): value is ServerRelease {
  if (!isRecord(value)) return false
  return value['from'] === 'git'
    ? isText(value['brisel']) && isText(value['vekko'])
    : value['from'] === 'index' && isText(value['version'])
}

/** Throws where nothing can be kept: then nothing may be replaced either. */
export const noteReplacement = (note: Note): void =>
  replaceFileSync(path(), `${JSON.stringify(note)}\n`)

/** Where it can't be kept, on a full disk, the next start rather puts the old server back. */
export function noteProgress(progress: Pick<Note, 'installer' | 'isInstalled'>): void {
  const note = readNote()
  try {
    if (note) noteReplacement({ ...note, ...progress })
  } catch (error) {
    const event = 'server_updater_could_not_note_the_progress_of_the_update'
    diagnostic('main.server-updater', 'WARNING', event, error)
  }
}

/** The server that stands now works, or is the old one: nothing is left to put back. */
export async function settleReplacement(): Promise<void> {
  const note = readNote()
  if (note === null) return
  await attempt('server_updater_replaced_server_not_removed', async () => {
    const kept = keptBeside(note.environment)
    // What could be removed only in part must never be put back.
    const discarded = `${note.environment}-discarded`
    await rm(discarded, { recursive: true, force: true, maxRetries: 5 })
    if (existsSync(kept)) await rename(kept, discarded)
    await rm(path(), { force: true })
    await rm(discarded, { recursive: true, force: true, maxRetries: 5 })
  })
}

/** Puts the old server back in its place. False when it was not kept. */
export async function putBackReplaced(): Promise<boolean> {
  const note = readNote()
  const kept = note && keptBeside(note.environment)
  if (!kept || !existsSync(kept)) return false
  return attempt('server_updater_replaced_server_not_put_back', async () => {
    forgetServerCapability()
    await rm(note.environment, { recursive: true, force: true, maxRetries: 5 })
    await rename(kept, note.environment)
    await leadToProgram(note.environment)
  })
}

/** What the server was before an update that never came to its end. */
export const interruptedUpdate = (): ServerRelease | null => readNote()?.previous ?? null

/** At a start, before anybody looks for the server: an app that was killed may have left half of one. */
export async function clearInterruptedInstall(): Promise<void> {
  const note = readNote()
  if (note === null) return
  await attempt('server_updater_interrupted_install_not_cleared', async () => {
    if (note.installer && (await groupRuns(note.installer, /\btool install\b/))) {
      await endGroup(note.installer, INSTALLER_GRACE_MS)
    }
    if (!note.isInstalled && (await putBackReplaced())) await settleReplacement()
    else if (existsSync(note.environment)) await leadToProgram(note.environment)
  })
}

/** The name that the release script gives to what it replaces. */
const keptBeside = (environment: string): string => `${environment}-replaced`

/** `uv` takes the old program off the path before it puts the new one there. */
async function leadToProgram(environment: string): Promise<void> {
  const program = getBriselServerBinary()
  if (existsSync(program)) return
  await mkdir(dirname(program), { recursive: true })
  // It may lead nowhere.
  await rm(program, { force: true })
  if (process.platform === 'win32') {
    await copyFile(join(environment, 'Scripts', 'brisel-server.exe'), program)
  } else await symlink(join(environment, 'bin', 'brisel-server'), program)
}

async function attempt(event: string, step: () => Promise<void>): Promise<boolean> {
  try {
    await step()
    return true
  } catch (error) {
    diagnostic('main.server-updater', 'ERROR', event, error)
    return false
  }
}
