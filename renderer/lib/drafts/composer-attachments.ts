/*
 * Keeps the attachments of unsent drafts by draft key, so that they outlast a reload. Reads and
 * changes work on memory, which current loads on first use; a change marks its key as unsaved and
 * starts a delayed save. Storage has two halves: a list with the fields of the attachments, and
 * the file store with their bytes, joined by attachment id. After a load, attachments with stored
 * files stay in waiting until restoreFiles has read them, and then the listeners are told. A save
 * writes the list first and the files after it.
 */
import { asList, isRecord, type JsonRecord } from '../../../shared/json'
import { draftFiles } from './draft-file-store'
import { isPageCurrent } from '../organization/organization-epoch'
import { organizationRecord } from '../organization/organization-storage'
import { markUserTyped } from '../page/user-typed'

const MAX_DRAFTS = 40
const SAVE_DELAY_MS = 100
const MAX_SAVED_BYTES = 50 * 1024 * 1024

/** An attachment as the composer has it. Only these fields matter to what is kept. */
export interface DraftAttachment extends JsonRecord {
  readonly id?: string
  readonly name?: string
  readonly mime?: string
  /** Chosen and not sent yet. Lives in memory alone. */
  readonly pendingFile?: unknown
  /** In storage alone: the file's bytes lie in the file store. */
  readonly storedFile?: true
}
type Attachments = readonly DraftAttachment[]

const NONE: Attachments = []
const list = organizationRecord('vekko.composerDrafts.attachments')

interface Memory {
  /** In the order of the last change. */
  readonly drafts: Map<string, Attachments>
  /** As they were loaded, to put restored files back in their places. */
  readonly loaded: ReadonlyMap<string, Attachments>
  /** Stored attachments whose files are not back yet. */
  readonly waiting: Map<string, Attachments>
  /**
   * Keys changed since the load. For these putBack must not return to the loaded list.
   */
  readonly changed: Set<string>
  /**
   * Keys that the next save writes anew, or takes out of the stored list if nothing is left under
   * them.
   */
  readonly unsaved: Set<string>
  /** Ids of the files that this page knows in the store. */
  readonly storedIds: Set<string>
}

let memory: Memory | null = null
let saveTimer: ReturnType<typeof setTimeout> | undefined
const listeners = new Set<() => void>()

const tellListeners = (): void => {
  for (const listener of listeners) listener()
}

const fileKey = (id: string): string => `${list.key}\n${id}`
const idOf = (attachment: DraftAttachment): string => attachment.id ?? ''
const without = (attachments: Attachments, present: Attachments): Attachments =>
  attachments.filter((attachment) => !present.some((other) => other.id === attachment.id))

function readStored(): Map<string, Attachments> {
  const stored = list.read('drafts')
  const entries = asList(stored)
  return new Map(
    entries.flatMap((entry: unknown): [string, Attachments][] => {
      const [key, value] = asList(entry)
      if (typeof key !== 'string' || key === '' || !Array.isArray(value)) return []
      // A stored file is found by its id alone, so a marker without one is dropped.
      const kept = value.filter(
        (item): item is DraftAttachment => isRecord(item) && (!item['storedFile'] || !!item['id']),
      )
      return kept.length > 0 ? [[key, kept]] : []
    }),
  )
}

function current(): Memory {
  if (memory) return memory
  const loaded = readStored()
  const drafts = new Map<string, Attachments>()
  const waiting = new Map<string, Attachments>()
  for (const [key, attachments] of loaded) {
    const ready = attachments.filter((attachment) => !attachment.storedFile)
    const stored = attachments.filter((attachment) => attachment.storedFile)
    if (ready.length > 0) drafts.set(key, ready)
    if (stored.length > 0) waiting.set(key, stored)
  }
  const storedIds = new Set([...waiting.values()].flat().map(idOf))
  memory = { drafts, loaded, waiting, changed: new Set(), unsaved: new Set(), storedIds }
  void restoreFiles(memory)
  return memory
}

/** Brings the files back in the background. What a newer load or a clearing overtook is dropped. */
async function restoreFiles(loading: Memory): Promise<void> {
  const attachments = [...loading.waiting.values()].flat()
  const files = new Map<string, File>()
  await Promise.all(
    attachments.map(async (attachment) => {
      // A failed read counts as a missing file, so that one fault does not cost the other files.
      const found = await draftFiles.read(fileKey(idOf(attachment))).catch(() => null)
      if (found instanceof Blob) files.set(idOf(attachment), asNamedFile(found, attachment))
    }),
  )
  // Clearing everything or reloading puts another object into memory. Without this check, cleared
  // files would come back.
  if (memory !== loading) return
  if (attachments.length > 0) putBack(loading, files)
  await collectFiles().catch(() => undefined)
}

function putBack(loading: Memory, files: ReadonlyMap<string, File>): void {
  const restore = (attachment: DraftAttachment): Attachments => {
    const { storedFile, ...rest } = attachment
    if (!storedFile) return [attachment]
    const pendingFile = files.get(idOf(attachment))
    return pendingFile ? [{ ...rest, pendingFile }] : []
  }
  for (const [key, stored] of loading.waiting) {
    const restored = stored.flatMap(restore)
    // A file was not found, so the list has to be written again without it.
    if (restored.length < stored.length) loading.unsaved.add(key)
    const present = loading.drafts.get(key) ?? NONE
    const untouched = loading.changed.has(key) ? undefined : loading.loaded.get(key)
    // Suppose A, B and C were loaded and B waits for its file. Untouched, the draft becomes A, B,
    // C again. If it was changed to C, D meanwhile, B goes to the end: C, D, B.
    const next = untouched?.flatMap(restore) ?? [...present, ...without(restored, present)]
    if (next.length > 0) loading.drafts.set(key, next)
  }
  loading.waiting.clear()
  tellListeners()
  save()
}

const asNamedFile = (found: Blob, { name, mime }: DraftAttachment): File =>
  found instanceof File ? found : new File([found], name || 'file', { type: mime || found.type })

function saveSoon(): void {
  // A running timer is kept, so steady changes cannot put off the save: it comes 100 ms after the
  // first of them.
  saveTimer ??= setTimeout(save, SAVE_DELAY_MS)
}

function cancelSave(): void {
  clearTimeout(saveTimer)
  saveTimer = undefined
}

/** Writes down what changed last. */
export function saveDraftAttachments(): void {
  if (saveTimer !== undefined) save()
}

/** Writes what changed, and leaves the drafts of other windows as they are. */
function save(): void {
  cancelSave()
  const state = current()
  if (!isPageCurrent() || state.unsaved.size === 0) return
  const { entries, files } = storedForm(state)
  // The list is read afresh, because another window may have written since. Only keys unsaved here
  // are replaced, and a key without an entry thereby disappears.
  const others = [...readStored()].filter(([key]) => !state.unsaved.has(key))
  // The end of the list is the newest. With 38 others and 5 entries, the first 3 others are
  // dropped. If the write then fails, unsaved stays filled and a later save tries again.
  const kept = [...others, ...entries].slice(-MAX_DRAFTS)
  if (kept.length === 0) list.remove()
  else if (!list.write({ drafts: kept })) return
  state.unsaved.clear()
  void keepFiles(state, files, new Set(kept.flatMap(([, attachments]) => attachments.map(idOf))))
}

interface StoredForm {
  readonly entries: readonly (readonly [string, Attachments])[]
  readonly files: ReadonlyMap<string, Blob>
}

/** The unsaved drafts as they are kept. The newest files come first when space runs out. */
function storedForm(state: Memory): StoredForm {
  let left = MAX_SAVED_BYTES
  const files = new Map<string, Blob>()
  const store = (attachment: DraftAttachment): Attachments => {
    const { pendingFile: file, ...rest } = attachment
    if (file === undefined || file === null) return [rest]
    // What does not fit is left out of storage but stays in memory. If the newest draft takes 30
    // MB of the 50, a file of 25 MB in an older one is left out, while one of 10 MB after it still
    // fits.
    if (!(file instanceof Blob) || !attachment.id || file.size > left) return []
    left -= file.size
    // A file already in the store is not written again, though its size counts.
    if (!state.storedIds.has(attachment.id)) files.set(attachment.id, file)
    return [{ ...rest, storedFile: true }]
  }
  const keys = new Set([...state.drafts.keys(), ...state.waiting.keys()])
  // Reversed so that the draft changed last gets its space first, and turned back at the end,
  // since save relies on oldest first.
  const entries = [...keys]
    .filter((key) => state.unsaved.has(key))
    .toReversed()
    .map((key) => {
      const stored = (state.drafts.get(key) ?? NONE).flatMap(store)
      // Markers of files that are still being read are written again. Otherwise a save during the
      // load would lose them.
      const waiting = without(state.waiting.get(key) ?? NONE, stored)
      return [key, [...stored, ...waiting]] as const
    })
    .filter(([, attachments]) => attachments.length > 0)
  return { entries: entries.toReversed(), files }
}

async function keepFiles(
  state: Memory,
  files: ReadonlyMap<string, Blob>,
  referred: ReadonlySet<string>,
): Promise<void> {
  const gone = [...state.storedIds].filter((id) => !referred.has(id))
  for (const id of gone) state.storedIds.delete(id)
  await Promise.all([
    ...[...files].map(async ([id, file]) => {
      // Noted before the write ends, so that a save in the meantime does not write the file a
      // second time. A failed write takes the id out again.
      state.storedIds.add(id)
      await draftFiles.write(fileKey(id), file).catch(() => state.storedIds.delete(id))
    }),
    ...gone.map((id) => draftFiles.remove(fileKey(id)).catch(() => undefined)),
  ])
}

/** Deletes files that no list refers to any more, also those of organisations that were left. */
async function collectFiles(): Promise<void> {
  const keys = await draftFiles.keys()
  // Drafts in memory count as well, since their latest change may not be in the stored list yet.
  const listed = [...readStored().values(), ...current().drafts.values()].flat()
  const referred = new Set(listed.map(idOf))
  const isUnused = (key: string): boolean => {
    const cut = key.lastIndexOf('\n')
    const owner = key.slice(0, cut)
    // A file key is the list's key, a line break and the id. Files under another list's key are
    // deleted only if that list is gone from localStorage.
    return owner === list.key
      ? !referred.has(key.slice(cut + 1))
      : localStorage.getItem(owner) === null
  }
  const unused = keys.filter((key): key is string => typeof key === 'string' && isUnused(key))
  await Promise.all(unused.map((key) => draftFiles.remove(key)))
}

/**
 * Gives the same array until the draft changes, and the one shared empty array for a missing key
 * or draft, so callers can compare by identity.
 */
export const getDraftAttachments = (key: string | null): Attachments =>
  (key && current().drafts.get(key)) || NONE

export function setDraftAttachments(
  key: string | null,
  attachments: readonly (DraftAttachment | null | undefined | false)[],
): void {
  if (!key) return
  const next = attachments.filter((attachment) => !!attachment)
  const state = current()
  const before = state.drafts.get(key) ?? NONE
  // The same objects in the same order are no change: nothing is saved and no listener is called.
  if (next.length === before.length && next.every((item, index) => item === before[index])) return
  if (next.length > 0) markUserTyped()
  // A Map keeps a key's first place when it is set again. Deleting it first moves the draft to the
  // end, as the one changed last.
  state.drafts.delete(key)
  if (next.length > 0) state.drafts.set(key, next)
  state.changed.add(key)
  state.unsaved.add(key)
  // Goes from the oldest on, so the draft just set is spared. It must leave waiting too, or the
  // next save would write it back.
  for (const oldest of state.drafts.keys()) {
    if (state.drafts.size <= MAX_DRAFTS) break
    state.drafts.delete(oldest)
    state.waiting.delete(oldest)
    state.unsaved.add(oldest)
  }
  tellListeners()
  saveSoon()
}

export function clearDraftAttachments(key: string | null): void {
  if (!key) return
  // Done apart from the call below, which returns early when the draft has nothing but waiting
  // files. Left in waiting, they would reappear once read.
  if (current().waiting.delete(key)) {
    current().unsaved.add(key)
    saveSoon()
  }
  setDraftAttachments(key, NONE)
}

export function moveDraftAttachments(from: string, to: string): void {
  const { waiting, changed, unsaved, drafts } = current()
  const arriving = waiting.get(from)
  if (arriving) {
    waiting.set(to, [...(waiting.get(to) ?? NONE), ...arriving])
    // Its list is no longer the one that was loaded.
    changed.add(to)
    unsaved.add(to)
  }
  const present = drafts.get(to) ?? NONE
  // What the target holds stays in front, and an id that it already has is not added twice. The
  // source is cleared only afterwards, since its attachments are read here.
  setDraftAttachments(to, [...present, ...without(drafts.get(from) ?? NONE, present)])
  clearDraftAttachments(from)
}

const emptyMemory = (): Memory => ({
  drafts: new Map(),
  loaded: new Map(),
  waiting: new Map(),
  changed: new Set(),
  unsaved: new Set(),
  storedIds: new Set(),
})

export function clearAllDraftAttachments(): void {
  cancelSave()
  // The ids are taken before memory is replaced, as they are needed to delete the files. An empty
  // memory instead of null also makes a running restoreFiles give up.
  const { storedIds } = current()
  memory = emptyMemory()
  list.remove()
  for (const id of storedIds) draftFiles.remove(fileKey(id)).catch(() => undefined)
  tellListeners()
}

/**
 * Forgets what is in memory: the next read loads from storage again.
 * @internal
 */
export function reloadDraftAttachments(): void {
  // Changes that were not saved yet are given up together with the memory.
  cancelSave()
  memory = null
  setTimeout(tellListeners)
}

export function subscribeDraftAttachments(listener: () => void): () => void {
  // A function added twice is held and called once, and either returned function removes it.
  listeners.add(listener)
  return () => listeners.delete(listener)
}
