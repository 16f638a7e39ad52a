import { useSyncExternalStore } from 'react'
import { keyNow } from '../../../lib/drafts/composer-drafts'
import { createStore } from '../../../lib/store'
import type { ComposerOutput } from './composer-send'

/** How it goes with sending a draft. It outlives the composer, as the text does. */
interface DraftSending {
  readonly isLeaving: boolean
  /** The text that Enter was pressed on while the one before was leaving. */
  readonly next: string
  readonly error: string
  /** The agent's question that stood open when it failed: the error goes with it. */
  readonly questionId: string
  readonly output: ComposerOutput | null
}

const AT_REST: DraftSending = {
  isLeaving: false,
  next: '',
  error: '',
  questionId: '',
  output: null,
}

const drafts = createStore<ReadonlyMap<string, DraftSending>>(new Map())

/** A new task may get its id meanwhile, and its draft another key. */
const heldAs = (draftKey: string): string =>
  [...drafts.get().keys()].find((key) => keyNow(key) === keyNow(draftKey)) ?? draftKey

export const sendingOf = (draftKey: string): DraftSending =>
  drafts.get().get(heldAs(draftKey)) ?? AT_REST

export function changeSending(draftKey: string, fields: Partial<DraftSending>): void {
  const changed = { ...sendingOf(draftKey), ...fields }
  drafts.set(new Map(drafts.get()).set(heldAs(draftKey), changed))
}

export const useDraftSending = (draftKey: string): DraftSending =>
  useSyncExternalStore(drafts.subscribe, () => sendingOf(draftKey))
