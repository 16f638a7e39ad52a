import { isRecord } from '../../../shared/json'
import {
  clearAllDraftAttachments,
  moveDraftAttachments,
  saveDraftAttachments,
} from './composer-attachments'
import { clearUnsentMessages } from './unsent-messages'
import { endAll } from '../end-all'
import { organizationRecord } from '../organization/organization-storage'
import { onEvent } from '../page/on-event'
import { onPageHide } from '../page/page-hide'
import { isTemporaryId } from '../temporary-id'
import { markUserTyped } from '../page/user-typed'
import { forgetGoneTabs, keepTabTexts, readTabTexts } from './tab-texts'

const MAX_DRAFTS = 40
const SAVE_DELAY_MS = 400

/** Beyond this, writing a text down with each key would take longer than people type. */
const LONG_TEXT = 50_000
/** So much at once comes from the clipboard. */
const PASTED_LENGTH = 500

const record = organizationRecord('vekko.composerDrafts')
/** The draft that changed since the last save. All of them are written down a moment later. */
const latest = organizationRecord('vekko.composerDrafts.latest')
let latestKey = ''

/** The unsent text of each composer, in the order of the last change. Loaded when first asked for. */
let drafts: Map<string, string> | null = null
/** What this window changed since its last save: the rest of the record is other windows'. */
const changed = new Set<string>()
/** Texts that found no room. They live in their fields alone, and are tried again once they change. */
const unkept = new Set<string>()
/** What was typed in this window at all. */
const written = new Set<string>()
let saveTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Where another window has written something else in place of this one's text. Each keeps showing its own,
 * also when it has loaded anew.
 */
const contested = new Set<string>()

function readRecord(): Map<string, string> {
  const stored = record.read('drafts') ?? record.readBare()
  const entries = isRecord(stored) ? Object.entries(stored) : []
  return new Map(
    entries.filter((entry): entry is [string, string] => {
      return typeof entry[1] === 'string' && entry[1] !== ''
    }),
  )
}

function readStored(): Map<string, string> {
  const texts = readRecord()
  const [key, text] = [latest.read('key'), latest.read('text')]
  if (typeof key === 'string' && typeof text === 'string') {
    texts.delete(key)
    texts.set(key, text)
  }
  return texts
}

function current(): Map<string, string> {
  if (drafts) return drafts
  drafts = readStored()
  for (const [key, text] of readTabTexts()) {
    contested.add(key)
    drafts.set(key, text)
  }
  return drafts
}

const contestedTexts = (): ReadonlyMap<string, string> =>
  new Map([...current()].filter(([key]) => contested.has(key)))

/** Another window has saved. Where it only wrote on, or has sent the text, there is nothing to keep. */
function noticeOthers(): void {
  const stored = readStored()
  for (const [key, text] of current()) {
    const other = stored.get(key)
    if (written.has(key) && other !== undefined && !other.includes(text)) contested.add(key)
  }
  keepTabTexts(contestedTexts())
}

function save(): void {
  clearTimeout(saveTimer)
  saveTimer = undefined
  const merged = readStored()
  for (const key of changed) {
    const text = current().get(key)
    // What stands there now may be another window's.
    if (text || !contested.delete(key)) merged.delete(key)
    if (text) merged.set(key, text)
  }
  dropOldest(merged)
  const leftOut = writeWhatFits(merged)
  if (!leftOut) return
  for (const key of changed) unkept.delete(key)
  for (const key of leftOut) unkept.add(key)
  const latestStored = latest.read('key')
  if (latestStored !== null && !leftOut.some((key) => key === latestStored)) latest.remove()
  changed.clear()
  const own = contestedTexts()
  drafts = new Map([...merged, ...[...current()].filter(([key]) => unkept.has(key)), ...own])
  keepTabTexts(own)
}

/**
 * All drafts lie in one record. Where it has no room, the longest of the new texts stays out, and what was stored
 * of it before stays. Gives back which ones were left out, or null where nothing can be written.
 */
function writeWhatFits(texts: Map<string, string>): readonly string[] | null {
  const before = readRecord()
  const lengthOf = (key: string) => texts.get(key)?.length ?? 0
  const longestFirst = [...changed]
    .filter((key) => texts.has(key))
    .toSorted((one, other) => lengthOf(other) - lengthOf(one))
  for (let leftOut = 0; leftOut <= longestFirst.length; leftOut += 1) {
    if (record.write({ drafts: Object.fromEntries(texts) })) return longestFirst.slice(0, leftOut)
    const longest = longestFirst[leftOut] ?? ''
    const stored = before.get(longest)
    if (stored === undefined) texts.delete(longest)
    else texts.set(longest, stored)
  }
  return null
}

function dropOldest(texts: Map<string, string>): void {
  for (const key of texts.keys()) {
    if (texts.size <= MAX_DRAFTS) return
    texts.delete(key)
  }
}

/** What is typed last is kept when the page goes. Gives back how to end it. */
export function watchDrafts(): () => void {
  forgetGoneTabs()
  return endAll([
    onEvent(window, 'storage', ({ key }) => {
      if (key === record.key) noticeOthers()
    }),
    onPageHide(() => {
      saveComposerDrafts()
      saveDraftAttachments()
    }),
  ])
}

const listeners = new Set<() => void>()

/** Calls back with each change, until the returned function is called. */
export function subscribeComposerDrafts(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
const tellListeners = (): void => {
  for (const listener of listeners) listener()
}

/** The composer of a task that has only just got its id may still hold the temporary one. */
const movedTo = new Map<string, string>()
export const keyNow = (key: string | null): string => (key && movedTo.get(key)) || key || ''

export const getComposerDraft = (key: string | null): string => current().get(keyNow(key)) ?? ''

export const hasComposerDrafts = (): boolean => current().size > 0

export function setComposerDraft(givenKey: string | null, text: string): void {
  const key = keyNow(givenKey)
  if (!key || text === current().get(key)) return
  if (text === '') {
    deleteComposerDraft(key)
    return
  }
  markUserTyped()
  const added = text.length - (current().get(key)?.length ?? 0)
  current().delete(key)
  current().set(key, text)
  changed.add(key)
  written.add(key)
  dropOldest(current())
  if (added > PASTED_LENGTH || key !== latestKey) {
    latestKey = key
    save()
  } else {
    // The app may be ended by the very next key.
    if (text.length <= LONG_TEXT) latest.write({ key, text })
    // Later changes ride along: whoever types without a pause is saved all the same.
    saveTimer ??= setTimeout(save, SAVE_DELAY_MS)
  }
  tellListeners()
}

/** Writes down what was typed last. */
export function saveComposerDrafts(): void {
  if (saveTimer !== undefined) save()
}

export function deleteComposerDraft(key: string | null): void {
  if (!key || !current().delete(key)) return
  changed.add(key)
  save()
  tellListeners()
}

/** Takes text and attachments along when a new task gets its own id. */
export function moveComposerDraft(from: string | null, to: string | null): void {
  if (!from || !to || from === to) return
  moveDraftAttachments(from, to)
  const text = getComposerDraft(from)
  if (text) {
    setComposerDraft(to, text)
    deleteComposerDraft(from)
  }
  if (isTemporaryId(from)) movedTo.set(from, to)
}

export function clearComposerDrafts(): void {
  clearTimeout(saveTimer)
  saveTimer = undefined
  clearAllDraftAttachments()
  changed.clear()
  unkept.clear()
  contested.clear()
  drafts = new Map()
  keepTabTexts(contestedTexts())
  record.remove()
  latest.remove()
  clearUnsentMessages()
  tellListeners()
}
