/** What a person has written for a coding task and not sent. It outlives the composer, and the App. */
import { useMemo, useSyncExternalStore } from 'react'
import {
  getDraftAttachments,
  saveDraftAttachments,
  setDraftAttachments,
  subscribeDraftAttachments,
} from '../../../lib/drafts/composer-attachments'
import {
  getComposerDraft,
  saveComposerDrafts,
  setComposerDraft,
} from '../../../lib/drafts/composer-drafts'
import { createStore, useStore } from '../../../lib/store'
import {
  readPromptReference,
  type CodingSession,
  type PromptReference,
} from '../../api/coding/records/session'
import { isCodeTaskActive } from '../../lib/code-tasks/status'
import type { TaskMode } from './composer-state'
import { mergePromptReferences } from './parts/references'

export interface TaskPrompt {
  readonly text: string
  readonly references: readonly PromptReference[]
}

/** Names its composer. */
export const taskDraftKey = (taskId: string): string => `code:${taskId}`
/** Holds what is on its way, for the case that the App is gone before the server answers. */
const sendingKeyOf = (taskId: string): string => `code:${taskId}:sending`

const referencesAt = (key: string): readonly PromptReference[] =>
  getDraftAttachments(key).map(readPromptReference)

const readAt = (key: string): TaskPrompt => ({
  text: getComposerDraft(key),
  references: referencesAt(key),
})

function writeAt(key: string, { text, references }: TaskPrompt): void {
  setComposerDraft(key, text)
  setDraftAttachments(
    key,
    references.map((one) => ({ ...one })),
  )
}

const NOTHING: TaskPrompt = { text: '', references: [] }

export const readTaskDraft = (taskId: string): TaskPrompt => readAt(taskDraftKey(taskId))

export const writeDraftText = (taskId: string, text: string): void =>
  setComposerDraft(taskDraftKey(taskId), text)

export function writeDraftReferences(
  taskId: string,
  change: (current: readonly PromptReference[]) => readonly PromptReference[],
): void {
  const key = taskDraftKey(taskId)
  writeAt(key, { text: getComposerDraft(key), references: change(referencesAt(key)) })
}

/** The task is gone for good. */
export function forgetTaskDraft(taskId: string): void {
  writeAt(taskDraftKey(taskId), NOTHING)
  writeAt(sendingKeyOf(taskId), NOTHING)
}

export function useDraftReferences(taskId: string): readonly PromptReference[] {
  const stored = useSyncExternalStore(subscribeDraftAttachments, () =>
    getDraftAttachments(taskDraftKey(taskId)),
  )
  return useMemo(() => stored.map(readPromptReference), [stored])
}

/** In front of what was written meanwhile. */
function giveBack(taskId: string, { text, references }: TaskPrompt): void {
  const now = readTaskDraft(taskId)
  writeAt(taskDraftKey(taskId), {
    text: [text, now.text].filter(Boolean).join('\n'),
    references: mergePromptReferences(references, now.references),
  })
}

// --- On its way -------------------------------------------------------------------------------

const underWay = new Map<string, Promise<boolean>>()

/**
 * Sends a prompt, which leaves the composer at once, and answers whether it arrived. Otherwise it is back
 * in the draft of its task, whatever the person looks at by then. One goes after the other, and what
 * would follow a prompt that did not arrive stays in the draft behind it.
 */
export function sendTaskPrompt(
  taskId: string,
  prompt: TaskPrompt,
  send: () => Promise<unknown>,
): Promise<boolean> {
  const deliver = () => deliverPrompt(taskId, prompt, send)
  const before = underWay.get(taskId)
  const sent = before ? before.then((hasArrived) => hasArrived && deliver()) : deliver()
  underWay.set(taskId, sent)
  void sent.then(() => underWay.get(taskId) === sent && underWay.delete(taskId))
  return sent
}

async function deliverPrompt(
  taskId: string,
  prompt: TaskPrompt,
  send: () => Promise<unknown>,
): Promise<boolean> {
  writeAt(sendingKeyOf(taskId), prompt)
  takeOut(taskId, prompt)
  saveComposerDrafts()
  saveDraftAttachments()
  try {
    await send()
    return true
  } catch {
    // The screen that sent it says why.
    giveBack(taskId, prompt)
    return false
  } finally {
    writeAt(sendingKeyOf(taskId), NOTHING)
  }
}

/** What was written or attached meanwhile stays. */
function takeOut(taskId: string, { text, references }: TaskPrompt): void {
  const now = readTaskDraft(taskId)
  const written = now.text.trimStart()
  const sent = new Set(references.map(({ path }) => path))
  writeAt(taskDraftKey(taskId), {
    text: written.startsWith(text) ? written.slice(text.length).trimStart() : '',
    references: now.references.filter(({ path }) => !sent.has(path)),
  })
}

/**
 * Brings back what was on its way when the App ended.
 * @param arrived the prompts that the task is known to have
 */
export function recoverTaskPrompt(taskId: string, arrived: readonly string[]): void {
  if (underWay.has(taskId)) return
  const left = readAt(sendingKeyOf(taskId))
  if (left.text === '') return
  writeAt(sendingKeyOf(taskId), NOTHING)
  if (!arrived.includes(left.text)) giveBack(taskId, left)
}

// --- The mode of the next turn ------------------------------------------------------------------

interface ChosenMode {
  readonly mode: TaskMode
  /** How the task stood: once it goes on, its own mode counts again. */
  readonly since: string
}

/** Lives as long as the page: who comes back another day begins as the task left off. */
const chosenModes = createStore<ReadonlyMap<string, ChosenMode>>(new Map())

const standOf = ({ task_mode: mode, status }: CodingSession): string =>
  `${mode ?? 'build'}:${isCodeTaskActive(status)}`

export function useChosenMode(session: CodingSession): TaskMode | undefined {
  const chosen = useStore(chosenModes).get(session.id)
  return chosen?.since === standOf(session) ? chosen.mode : undefined
}

export function chooseMode(session: CodingSession, mode: TaskMode | undefined): void {
  const next = new Map(chosenModes.get())
  if (mode === undefined) next.delete(session.id)
  else next.set(session.id, { mode, since: standOf(session) })
  chosenModes.set(next)
}
