/**
 * What became of each update. The page that could report it goes when the update is applied, so it is written
 * down first, and the next page takes it from here.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { diagnostic } from '../../shared/diagnostics'
import { IPC } from '../../shared/ipc-channels'
import type { UpdateJournalEntry, UpdateTrigger } from '../../shared/ipc-records'
import { asList, isRecord, parseJson } from '../../shared/json'
import { folderPath } from '../../shell/application'
import type { Off } from '../../shell/types'
import { buildKindStrict } from '../home/brisel-home'
import { answerAll } from '../system/ipc'
import { readTextOf } from '../../node/files'
import { replaceFileSync } from '../../node/write-file-atomic'
import type { ServerUpdateResult } from './server/replace-server'
import { shortVersion } from './server/server-logic'

/** So long one page may take to report an entry before another gets it. */
const UPDATE_JOURNAL_LEASE_MS = 60_000
/** A build that reports nothing must not fill the disk. */
const UPDATE_JOURNAL_CAP = 200

export type UpdateOutcome = Omit<UpdateJournalEntry, 'id' | 'at' | 'buildKind'>
interface StoredEntry extends UpdateJournalEntry {
  /** When a page got it last. */
  readonly leasedAt?: number
}

function isStored(value: unknown): value is StoredEntry {
  if (!isRecord(value)) return false
  const { id, at, phase, trigger, channel } = value
  const areTexts = [id, at, phase, trigger].every((field) => typeof field === 'string')
  return areTexts && (channel === 'ui' || channel === 'server')
}

export interface UpdateJournal {
  /** Never in the way of the update that it tells of. */
  readonly record: (outcome: UpdateOutcome) => void
  readonly drain: () => readonly UpdateJournalEntry[]
  readonly ack: (ids: unknown) => void
}

export function createUpdateJournal(path: string, now: () => number = Date.now): UpdateJournal {
  const read = (): readonly StoredEntry[] => {
    const entries = parseJson(readTextOf(path) ?? '')
    return asList(entries).filter(isStored)
  }
  const write = (entries: readonly StoredEntry[]) => {
    mkdirSync(dirname(path), { recursive: true })
    replaceFileSync(path, `${JSON.stringify(entries, null, 2)}\n`)
  }
  const isLeased = ({ leasedAt }: StoredEntry) =>
    leasedAt !== undefined && now() - leasedAt < UPDATE_JOURNAL_LEASE_MS

  return {
    record(outcome) {
      attempt('update_journal_could_not_record_an_update_outcome', () => {
        const at = new Date(now()).toISOString()
        const entry = { ...outcome, id: randomUUID(), at, buildKind: buildKindStrict() }
        write([...read(), entry].slice(-UPDATE_JOURNAL_CAP))
      })
    },
    drain() {
      const drained = attempt('update_journal_could_not_drain_the_journal', () => {
        const entries = read()
        const free = entries.filter((entry) => !isLeased(entry))
        const leasedAt = now()
        if (free.length > 0) {
          write(entries.map((entry) => (isLeased(entry) ? entry : { ...entry, leasedAt })))
        }
        return free.map(({ leasedAt: _before, ...entry }) => entry)
      })
      return drained ?? []
    },
    ack(ids) {
      if (!Array.isArray(ids) || ids.length === 0) return
      attempt('update_journal_could_not_ack_journal_entries', () => {
        const entries = read()
        const left = entries.filter(({ id }) => !ids.includes(id))
        if (left.length < entries.length) write(left)
      })
    },
  }
}

function attempt<T>(event: string, step: () => T): T | null {
  try {
    return step()
  } catch (error) {
    diagnostic('main.update-journal', 'WARNING', event, error)
    return null
  }
}

// --- The app's own -----------------------------------------------------------------------------

let ours: UpdateJournal | undefined
const journal = (): UpdateJournal =>
  (ours ??= createUpdateJournal(join(folderPath('userData'), 'update-journal.json')))

export const recordUpdatePhase = (outcome: UpdateOutcome): void => journal().record(outcome)

export const updateJournalAnswers = (): Off =>
  answerAll({
    [IPC.UPDATE_JOURNAL_DRAIN]: () => journal().drain(),
    [IPC.UPDATE_JOURNAL_ACK]: (ids) => journal().ack(ids),
  })

// --- What an outcome is called -----------------------------------------------------------------

/** The attempt that came to an outcome: what began it, and how long it took. */
export interface Attempt {
  readonly trigger: UpdateTrigger
  readonly durationMs: number
}

const shortened = (version = ''): string | null => shortVersion(version) || null

/** The outcome of one update of the server, or null when there was nothing to do. */
export function serverOutcomeRecord(
  result: ServerUpdateResult,
  { trigger, durationMs }: Attempt,
): UpdateOutcome | null {
  const common = {
    channel: 'server' as const,
    trigger,
    durationMs,
    from: shortened(result.previousVersion),
    to: shortened(result.newVersion),
    ...(result.repair && { repair: true as const }),
  }
  if (result.updated) return { ...common, phase: result.repair ? 'repaired' : 'applied' }
  if (!result.error) return null
  if (result.outcome === 'rolled-back') {
    return { ...common, phase: 'rolled-back', errorCode: 'health-check' }
  }
  return { ...common, phase: 'failed', errorCode: result.outcome ?? failureOf(result.error) }
}

function failureOf(error: string): string {
  if (error === 'uv not found') return 'uv-missing'
  return error === 'could not determine installed version' ? 'unknown-installed-version' : 'install'
}

/** What became of a load of a new page. Without a window it waits for the next one, unproved. */
export type ReloadOutcome = 'applied' | 'unverified' | 'rolled-back' | 'rollback-failed'

const RELOADS = {
  applied: { phase: 'applied' },
  unverified: { phase: 'applied', errorCode: 'unverified-no-window' },
  'rolled-back': { phase: 'rolled-back', errorCode: 'renderer-load' },
  'rollback-failed': { phase: 'failed', errorCode: 'rollback-failed' },
} as const satisfies Readonly<Record<ReloadOutcome, Pick<UpdateOutcome, 'phase' | 'errorCode'>>>

export const uiOutcomeRecord = (
  outcome: ReloadOutcome,
  versions: { readonly from: string; readonly to: string },
  { trigger, durationMs }: Attempt,
): UpdateOutcome => ({ channel: 'ui', ...RELOADS[outcome], trigger, durationMs, ...versions })
