import { existsSync, type Stats } from 'node:fs'
import { readdir, rm, stat } from 'node:fs/promises'
import { basename, dirname, join, sep } from 'node:path'
import { asList, asRecord, isRecord, type JsonRecord } from '../../shared/json'
import { USAGE_EVENT } from './model'
import { copyFileWhole } from '../../node/drafts'
import { readJsonFile, writeJson } from '../../node/files'
import type { Item } from '../../node/collection'
import { listFolder } from '../store/folder-listing'
import type { Message } from '../store/message-log'

/** One task that two models were given. */
export interface Comparison extends Item {
  readonly title: string
  readonly createdAt: string
  readonly verdicts: readonly Verdict[]
  readonly sourceProjectId: string
  readonly sides: readonly Side[]
}

export const WINNERS = ['a', 'b', 'tie', 'neither'] as const

export interface Verdict {
  readonly turnIndex: number
  readonly winner: (typeof WINNERS)[number]
}

/** A conversation in a hidden project of its own, until the person carries on with it. */
export interface Side {
  readonly label: 'a' | 'b'
  readonly model: string
  readonly reasoningEffort: string
  readonly conversationId: string
  readonly projectId: string
  readonly continuedAt?: string
  readonly continuedTurnCount?: number
  readonly continuedProjectId?: string
  /** Where its files went in that project. */
  readonly continuedFolder?: string
  readonly carryIncomplete?: boolean
}

/** The turns that were compared, each from its question on. */
export function turnsOf(
  messages: readonly Message[],
  { continuedTurnCount = Infinity }: Side,
): readonly (readonly Message[])[] {
  const turns: Message[][] = []
  for (const message of messages) {
    if (message.role === 'user' && !message.addon_of_turn) turns.push([])
    turns.at(-1)?.push(message)
  }
  return turns.slice(0, continuedTurnCount)
}

const COUNTS = {
  inputTokens: 'input',
  outputTokens: 'output',
  cachedInputTokens: 'cached',
  cacheWriteTokens: 'written',
} as const

/** What the providers counted. Nothing is estimated here: what nobody told has no price. */
export function usageOf(turns: readonly (readonly Message[])[]) {
  const perTurn = turns.map((messages) =>
    messages
      .flatMap(({ events }) => asList(events))
      .filter((event): event is JsonRecord => isRecord(event) && event.type === USAGE_EVENT),
  )
  const calls = perTurn.flat()
  return {
    available: calls.length > 0,
    ...sumOf(calls),
    truncated: false,
    turns: perTurn.map((events, at) => ({ turn: at + 1, ...sumOf(events) })),
  }
}

function sumOf(calls: readonly JsonRecord[]) {
  const told = calls.map(({ usage }) => asRecord(usage))
  const costs = told.flatMap(({ cost }) => (typeof cost === 'number' ? [cost] : []))
  const included = calls.filter(({ is_included: isIncluded }) => isIncluded === true).length
  const total = (name: string) => told.reduce((sum, usage) => sum + (Number(usage[name]) || 0), 0)
  const tokens = Object.entries(COUNTS).map(([field, name]) => [field, total(name)])
  return {
    ...Object.fromEntries(tokens),
    ...(costs.length > 0 ? { estimatedCostUsd: costs.reduce((sum, cost) => sum + cost, 0) } : {}),
    includedCalls: included,
    unpricedCalls: Math.max(0, calls.length - included - costs.length),
  }
}

/** Beside the folders of all sides: what the side in one began with. */
const beginningOf = (folder: string) =>
  join(dirname(dirname(folder)), 'sides-begun', `${basename(folder)}.json`)

const stampOf = ({ size, mtimeMs }: Stats) => `${size} ${mtimeMs}`

/** A clock can be set back, so that what a side made looks older than the side. */
export async function noteBeginning(folder: string) {
  const stamps: Record<string, string> = {}
  for (const path of await readdir(folder, { recursive: true })) {
    const info = await stat(join(folder, path)).catch(() => null)
    if (info?.isFile()) stamps[path.replaceAll(sep, '/')] = stampOf(info)
  }
  await writeJson(beginningOf(folder), stamps)
}

export const forgetBeginning = (folder: string) => rm(beginningOf(folder), { force: true })

/** Whether a file is as the side found it. Of older comparisons only the time tells. */
function openBeginning(folder: string, since: string) {
  const noted = readJsonFile(beginningOf(folder))
  const stamps = isRecord(noted) ? new Map(Object.entries(noted)) : null
  return (path: string, info: Stats) =>
    stamps ? stamps.get(path) === stampOf(info) : info.mtimeMs < Date.parse(since)
}

/**
 * Copies what a side made or changed since it began. Answers whether all of it came across. What is there
 * already came earlier, and the person may have worked on it since.
 */
export async function carryFiles(from: string, to: string, since: string): Promise<boolean> {
  const isAsFound = openBeginning(from, since)
  const { files, truncated } = await listFolder(from)
  let isWhole = !truncated
  for (const { path, is_dir: isFolder } of files) {
    const file = join(from, path)
    const info = isFolder ? null : await stat(file).catch(() => null)
    if (!info || isAsFound(path, info)) continue
    const target = join(to, path)
    if (existsSync(target)) continue
    await copyFileWhole(file, target).catch(() => {
      isWhole = false
    })
  }
  return isWhole
}

export const isWinner = (value: unknown): value is Verdict['winner'] =>
  WINNERS.some((winner) => winner === value)
