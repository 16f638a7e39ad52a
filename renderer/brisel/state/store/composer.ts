/** What the composers hold besides their text, which is in the drafts. */
import type { JsonRecord } from '../../../../shared/json'
import {
  clearDraftAttachments,
  getDraftAttachments,
  setDraftAttachments,
} from '../../../lib/drafts/composer-attachments'
import { draftIdOf, getComposerDraft } from '../../../lib/drafts/composer-drafts'
import { changerOf, createStore } from '../../../lib/store'
import { nextPaint } from '../../../lib/page/frame-scheduler'
import { isTouch } from '../../../lib/page/touch'
import type { ProjectRecord } from '../../lib/projects'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import type { ConnectionRef, MessageAttachment } from '../../lib/turn/types'
import { selectedProject } from './projects'
import { selection } from './selection'
import { shownTask } from './shown-conversation'

/** What a new task starts with. */
export interface NewTaskPicks {
  readonly model: string
  /** Empty: the model's own default. */
  readonly effort: string
  readonly disabledConnections: readonly ConnectionRef[]
  readonly browserOff: boolean
}
export const newTaskPicks = createStore<NewTaskPicks>({
  model: MODEL_ROUTER_ID,
  effort: '',
  disabledConnections: [],
  browserOff: false,
})
export const pickForNewTask = changerOf(newTaskPicks)

/** A text that is put into the composer from outside. */
export interface ComposerPrefill {
  readonly text: string
  /** A new one for each prefill, so that the same text counts again. */
  readonly bump: number
  /** Below what is there, instead of in its place. */
  readonly append?: boolean
  readonly select?: readonly [start: number, end: number]
  readonly send?: boolean
}
/** A text that goes into the composer in view. */
export const composerPrefill = createStore<ComposerPrefill | null>(null)

let lastBump = 0
export function prefillComposer(prefill: Omit<ComposerPrefill, 'bump'>): void {
  // Two texts may be asked for within one millisecond.
  lastBump = Math.max(lastBump + 1, Date.now())
  composerPrefill.set({ ...prefill, bump: lastBump })
}

/**
 * Who has pressed something beside the composer in view goes on writing there. On a phone the
 * keyboard would cover what they have asked for.
 */
export function focusComposer(): void {
  if (isTouch()) return
  // The other workspace has one too, out of sight.
  const fields = [...document.querySelectorAll<HTMLElement>('.composer-textarea')]
  fields.find((field) => !field.closest('[hidden]'))?.focus({ preventScroll: true })
}

const DIALOG_CLOSES_WITHIN_MS = 500

/** The same from a dialog, which holds the focus until it is gone. */
export async function focusComposerAfterDialog(): Promise<void> {
  const end = Date.now() + DIALOG_CLOSES_WITHIN_MS
  do await nextPaint()
  while (document.querySelector('.modal') && Date.now() < end)
  focusComposer()
}

/** Names the composer that starts tasks in one project. */
export const keyOfProject = ({ id, name }: ProjectRecord): string => `project:${id ?? name}`

/** Names the composer in view, whose draft and attachments it is. */
export function composerKey(): string {
  const { route } = selection.get()
  if (route === 'task') return shownTask()?.id ?? 'new'
  const project = route === 'projects' ? selectedProject.get() : null
  return project ? keyOfProject(project) : 'new'
}

/** Names the message that a composer sends. */
export const composerMessageId = (key: string, text: string): string | undefined =>
  getComposerDraft(key).trim() === text ? draftIdOf(key) : undefined

/** The same list until something in it changes. */
export const composerAttachments = (key: string): readonly MessageAttachment[] =>
  getDraftAttachments(key) as readonly (MessageAttachment & JsonRecord)[]

/** Takes attachments out of a composer. What was added meanwhile stays. */
export function dropAttachments(key: string, gone: readonly MessageAttachment[]): void {
  const ids = new Set(gone.map(({ id }) => id))
  const left = getDraftAttachments(key).filter(({ id }) => !id || !ids.has(id))
  if (left.length > 0) setDraftAttachments(key, left)
  else clearDraftAttachments(key)
}

/** Adds attachments that a composer does not hold yet. */
export function returnAttachments(key: string, attachments: readonly MessageAttachment[]): void {
  const held = getDraftAttachments(key)
  const missing = attachments.filter(({ id }) => !held.some((one) => one.id === id))
  if (missing.length > 0) setDraftAttachments(key, [...held, ...missing.map((one) => ({ ...one }))])
}

/** What belongs to one composer must not turn up in the next. Gives back how to end it. */
export function watchComposer(): () => void {
  let shownRoute = selection.get().route
  return selection.subscribe(() => {
    composerPrefill.set(null)
    const { route } = selection.get()
    if (shownRoute === 'task' && (route === 'home' || route === 'projects')) {
      pickForNewTask({ disabledConnections: [], browserOff: false })
    }
    shownRoute = route
  })
}
