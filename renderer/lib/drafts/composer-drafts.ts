import { asRecord, asText, isText } from '../../../shared/json'
import {
  clearAllDraftAttachments,
  moveDraftAttachments,
  saveDraftAttachments,
} from './composer-attachments'
import { makeMessageKey } from './message-key'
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

/** A message that is being written. Whoever changes a text writes another message. */
interface Draft {
  readonly text: string
  /** Empty where an earlier version wrote it down. */
  readonly id: string
}
type Drafts = Map<string, Draft>

/** What is unsent in each composer, in the order of the last change. Loaded when first asked for. */
let drafts: Drafts | null = null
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

function readRecord(): Drafts {
  const stored = record.read('drafts') ?? record.readBare()
  const ids = asRecord(record.read('ids'))
  return new Map(
    Object.entries(asRecord(stored)).flatMap(([key, text]) =>
      isText(text) ? [[key, { text, id: asText(ids[key]) }] as const] : [],
    ),
  )
}

function readStored(): Drafts {
  const stored = readRecord()
  const [key, text] = [latest.read('key'), latest.read('text')]
  if (typeof key === 'string' && typeof text === 'string') {
    stored.delete(key)
    stored.set(key, { text, id: asText(latest.read('id')) })
  }
  return stored
}

function current(): Drafts {
  if (drafts) return drafts
  drafts = readStored()
  for (const [key, text] of readTabTexts()) {
    contested.add(key)
    drafts.set(key, { text, id: '' })
  }
  return drafts
}

const contestedDrafts = () => [...current()].filter(([key]) => contested.has(key))
const contestedTexts = (): ReadonlyMap<string, string> =>
  new Map(contestedDrafts().map(([key, { text }]) => [key, text]))

/** Another window has saved. Where it only wrote on, or has sent the text, there is nothing to keep. */
function noticeOthers(): void {
  const stored = readStored()
  for (const [key, { text }] of current()) {
    const other = stored.get(key)
    if (written.has(key) && other && !other.text.includes(text)) contested.add(key)
  }
  keepTabTexts(contestedTexts())
}

function save(): void {
  clearTimeout(saveTimer)
  saveTimer = undefined
  const merged = readStored()
  for (const key of changed) {
    const draft = current().get(key)
    // What stands there now may be another window's.
    if (draft || !contested.delete(key)) merged.delete(key)
    if (draft) merged.set(key, draft)
  }
  dropOldest(merged)
  const leftOut = writeWhatFits(merged)
  if (!leftOut) return
  for (const key of changed) unkept.delete(key)
  for (const key of leftOut) unkept.add(key)
  const latestStored = latest.read('key')
  if (latestStored !== null && !leftOut.some((key) => key === latestStored)) latest.remove()
  changed.clear()
  const own = contestedDrafts()
  drafts = new Map([...merged, ...[...current()].filter(([key]) => unkept.has(key)), ...own])
  keepTabTexts(contestedTexts())
}

/**
 * All drafts lie in one record. Where it has no room, the longest of the new texts stays out, and what was stored
 * of it before stays. Gives back which ones were left out, or null where nothing can be written.
 */
function writeWhatFits(texts: Drafts): readonly string[] | null {
  const before = readRecord()
  const lengthOf = (key: string) => texts.get(key)?.text.length ?? 0
  const longestFirst = [...changed]
    .filter((key) => texts.has(key))
    .toSorted((one, other) => lengthOf(other) - lengthOf(one))
  for (let leftOut = 0; leftOut <= longestFirst.length; leftOut += 1) {
    if (write(texts)) return longestFirst.slice(0, leftOut)
    const longest = longestFirst[leftOut] ?? ''
    const stored = before.get(longest)
    if (stored === undefined) texts.delete(longest)
    else texts.set(longest, stored)
  }
  return null
}

function write(texts: Drafts): boolean {
  const all = [...texts]
  return record.write({
    drafts: Object.fromEntries(all.map(([key, { text }]) => [key, text])),
    ids: Object.fromEntries(all.map(([key, { id }]) => [key, id])),
  })
}

function dropOldest(texts: Drafts): void {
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

export const getComposerDraft = (key: string | null): string =>
  current().get(keyNow(key))?.text ?? ''

/** Names the message that is being written there. */
export const draftIdOf = (key: string | null): string | undefined =>
  current().get(keyNow(key))?.id || undefined

export const hasComposerDrafts = (): boolean => current().size > 0

/** @param id of a message that may have been sent already */
export function setComposerDraft(
  givenKey: string | null,
  text: string,
  id = makeMessageKey(),
): void {
  const key = keyNow(givenKey)
  const before = current().get(key)?.text ?? ''
  if (!key || text === before) return
  if (text === '') {
    deleteComposerDraft(key)
    return
  }
  markUserTyped()
  const added = text.length - before.length
  const draft = { text, id }
  current().delete(key)
  current().set(key, draft)
  changed.add(key)
  written.add(key)
  dropOldest(current())
  if (added > PASTED_LENGTH || key !== latestKey) {
    latestKey = key
    save()
  } else {
    // The app may be ended by the very next key.
    if (text.length <= LONG_TEXT) latest.write({ key, ...draft })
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
    setComposerDraft(to, text, draftIdOf(from))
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
