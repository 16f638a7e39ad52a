/** What the agent remembers, and what a person does with it. It outlives the screen: texts stay. */
import { brandProductName } from '../../../lib/product-name'
import { keepTextDraft, keptTextDraft } from '../../../lib/drafts/text-drafts'
import { sharedTranslator } from '../../../lib/i18n'
import { mergeWritten } from '../../../lib/merge-changes'
import { messageOf } from '../../../lib/message-of'
import { changerOf, createStore } from '../../../lib/store'
import {
  deleteMemory,
  fetchMemory,
  fetchMemoryCapabilities,
  readMemory,
  resetMemory,
  saveMemory,
} from '../../api/memory'
import {
  findMemoryFile,
  memoryCategoryTitle,
  type GroupedMemory,
  type MemoryFile,
} from '../../lib/memory-files'
import { confirmDiscard } from '../../components/common/confirm-discard'
import type { Told } from '../../components/collection/PageStatus'
import { hasCapability } from '../../lib/shared-items'
import { confirm } from '../../state/dialogs'

export interface Memories {
  /** Null until it was read once. */
  readonly all: GroupedMemory | null
  /** Of the entry that is shown. */
  readonly path: string | null
  /** What is being written in its place. Null while it is only read. */
  readonly draft: string | null
  /** The text that the draft began with. */
  readonly draftFrom: string
  /**
   * While true, keepMemory returns at once, so a second click does not save twice.
   */
  readonly isSaving: boolean
  readonly canReset: boolean
  readonly told: Told | null
}

export const memories = createStore<Memories>({
  all: null,
  path: null,
  draft: null,
  draftFrom: '',
  isSaving: false,
  canReset: false,
  told: null,
})
const change = changerOf(memories)

const texts = () => sharedTranslator('library')
const succeed = (text: string): void => change({ told: { tone: 'success', text } })
const fail = (text: string): void => change({ told: { tone: 'danger', text } })

/**
 * Only the path is stored, so after a reload this finds the newly read record and not an old copy.
 */
export const shownMemory = ({ all, path }: Memories): MemoryFile | null =>
  findMemoryFile(all?.sections ?? [], path)

/**
 * Compared with the text the draft began with: typing a word and deleting it again counts as no
 * change.
 */
const isChanged = (): boolean => {
  const { draft, draftFrom } = memories.get()
  return draft !== null && draft !== draftFrom
}

/**
 * It reports its own failure and does not reject, so callers go on after it. The entries read
 * before stay in place.
 */
export async function loadMemories(): Promise<void> {
  try {
    change({ all: await fetchMemory(null, { forceFresh: true }) })
  } catch (error) {
    fail(messageOf(error))
  }
}

/** When the screen opens. */
export async function openMemories(): Promise<void> {
  change({ told: null })
  // Started before the entries are read, so both requests run together. The catch is attached at
  // once, and a failure simply means that resetting is not offered.
  const reset = fetchMemoryCapabilities().catch(() => ({ canReset: false }))
  await loadMemories()
  change(await reset)
}

const draftName = ({ path }: MemoryFile): string => `memory ${path}`

/**
 * Writes the draft to the kept texts and to the store; null clears both. The entry and its
 * starting text are taken from the store, so call this before path or draftFrom change.
 */
function writeDraft(draft: string | null): void {
  const file = shownMemory(memories.get())
  if (file) keepTextDraft(draftName(file), memories.get().draftFrom, draft)
  change({ draft })
}

/**
 * False means that the person wants to go on writing, and nothing was touched. An unchanged draft
 * is dropped without a question.
 */
async function leaveDraft(): Promise<boolean> {
  if (isChanged() && !(await confirmDiscard())) return false
  writeDraft(null)
  return true
}

/** What was being written there when the App ended goes on. */
export async function showMemory(file: MemoryFile): Promise<void> {
  const { path, content } = file
  // Clicking the open entry again must not disturb its draft. For another entry, leaveDraft runs
  // while the old path is still set, so it clears the right one.
  if (path === memories.get().path || !(await leaveDraft())) return
  const draft = keptTextDraft(draftName(file), content)
  change({ path, draft, draftFrom: content, told: null })
}

/**
 * Sets the store directly: nothing is put among the kept texts until the first change arrives
 * through writeMemory.
 */
export function editMemory(file: MemoryFile): void {
  const { content } = file
  if (hasCapability(file, 'canEdit')) change({ draft: content, draftFrom: content, told: null })
}

export const writeMemory = (draft: string): void => writeDraft(draft)

export async function cancelEdit(): Promise<void> {
  await leaveDraft()
}

/**
 * The checks come before isSaving is set, so an early return cannot leave the field locked. The
 * entry is then read afresh, merged with the draft, saved and reloaded.
 */
export async function keepMemory(file: MemoryFile): Promise<void> {
  const { draft, draftFrom, isSaving } = memories.get()
  if (draft === null || isSaving) return
  const t = texts()
  if (!hasCapability(file, 'canEdit')) return fail(t('memory.noEditPermission'))
  if (!file.category) return fail(t('memory.noCategory'))
  if (file.scope === 'Project' && !file.projectId) return fail(t('memory.pickProject'))
  change({ isSaving: true, told: null })
  try {
    // The agent may have added something since.
    const content = mergeWritten(draftFrom, await readMemory(file), draft)
    await saveMemory({ ...file, content })
    // Only after the save went through. If reading or saving throws, the draft stays and the
    // person can try again.
    writeDraft(null)
    await loadMemories()
    succeed(t('memory.saved', { name: memoryCategoryTitle(file.category) }))
  } catch (error) {
    fail(messageOf(error, t('memory.saveFailed')))
  }
  // Reached after success and failure alike, because the catch does not throw again.
  change({ isSaving: false })
}

export async function forgetMemory(file: MemoryFile): Promise<void> {
  if (!hasCapability(file, 'canDelete')) return
  const t = texts()
  const name = memoryCategoryTitle(file.category)
  const isSure = await confirm({
    title: t('memory.delete.title', { name }),
    message: t('memory.delete.message'),
    confirmLabel: t('memory.delete.confirm'),
    destructive: true,
  })
  if (!isSure) return
  try {
    await deleteMemory(file)
    change({ path: null, draft: null })
    await loadMemories()
    succeed(t('memory.deleted', { name }))
  } catch (error) {
    fail(messageOf(error, t('memory.deleteFailed')))
  }
}

/**
 * The reset itself is passed to the dialog as its action, and the steps after it run only on a
 * true answer.
 */
export async function forgetAll(): Promise<void> {
  const t = texts()
  const isDone = await confirm({
    title: t('memory.reset.title'),
    message: t('memory.reset.message', { product: brandProductName() }),
    confirmLabel: t('memory.reset.confirm'),
    busyLabel: t('memory.reset.busy'),
    destructive: true,
    act: resetMemory,
    failedText: t('memory.resetFailed'),
  })
  if (!isDone) return
  // It is kept elsewhere, too, and would come back with the next memory of that kind.
  writeDraft(null)
  // Must follow writeDraft, which finds the entry by this path.
  change({ path: null })
  await loadMemories()
  succeed(t('memory.resetDone'))
}
