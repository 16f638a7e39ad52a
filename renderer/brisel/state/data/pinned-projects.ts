/** The projects that this person wants to see first. */
import { textsOf } from '../../../../shared/json'
import { onEvent } from '../../../lib/page/on-event'
import { readStoredJson, writeStored } from '../../../lib/storage'
import { createStore } from '../../../lib/store'
import type { ProjectRecord } from '../../lib/projects'

const KEY = 'vekko:pinned-projects'

/** What is shared keeps its pin when its owner renames it. */
export const pinKey = ({ shared, id, name }: ProjectRecord): string => (shared ? id : name) ?? ''

const readPinned = (): ReadonlySet<string> => new Set(textsOf(readStoredJson(KEY)))

export const pinnedProjects = createStore<ReadonlySet<string>>(readPinned())

/** Another window may have pinned some since. */
export function togglePinnedProject(project: ProjectRecord): void {
  const key = pinKey(project)
  const pinned = new Set(readPinned())
  if (!pinned.delete(key)) pinned.add(key)
  if (writeStored(KEY, JSON.stringify([...pinned]))) pinnedProjects.set(pinned)
}

/** Pins are of an account, and may change in another window. */
export function watchPinnedProjects(): () => void {
  const readAgain = () => pinnedProjects.set(readPinned())
  readAgain()
  return onEvent(window, 'storage', readAgain)
}
