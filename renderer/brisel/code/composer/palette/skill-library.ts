/** The skills that tasks of a project can use: read once for all places that show them. */
import { codingApi } from '../../../api/coding/client'
import type { SkillLibraryPage } from '../../../api/coding/records/skills'

export const SKILL_LIBRARY_FRESH_MS = 30_000
const EMPTY_PAGE: SkillLibraryPage = { sources: [], items: [] }

interface Shelf {
  readonly scope: string
  readonly projectId: string | null
  readonly listeners: Set<() => void>
  page: SkillLibraryPage | null
  /** 0: it was overtaken by a change elsewhere. */
  loadedAt: number
  loading: Promise<SkillLibraryPage> | null
  /** A forced load that waits for the one under way. */
  next: Promise<SkillLibraryPage> | null
}

/** By account and project, so that the pages of two accounts never mix. */
const shelves = new Map<string, Shelf>()

function shelfOf(scope: string, projectId: string | null): Shelf {
  const key = `${scope}\n${projectId ?? ''}`
  const known = shelves.get(key)
  if (known) return known
  const listeners = new Set<() => void>()
  const fresh = { scope, projectId, listeners, page: null, loadedAt: 0, loading: null, next: null }
  shelves.set(key, fresh)
  return fresh
}

/** What is known of a project's skills; the empty page before any came. */
export const knownSkills = (scope: string, projectId: string | null): SkillLibraryPage =>
  shelfOf(scope, projectId).page ?? EMPTY_PAGE

export const areSkillsKnown = (scope: string, projectId: string | null): boolean =>
  shelfOf(scope, projectId).page !== null

export function subscribeSkills(
  scope: string,
  projectId: string | null,
  changed: () => void,
): () => void {
  const { listeners } = shelfOf(scope, projectId)
  listeners.add(changed)
  return () => listeners.delete(changed)
}

/** @param isForced reads anew although the last page is fresh */
export function loadSkillLibrary(
  scope: string,
  projectId: string | null,
  isForced = false,
): Promise<SkillLibraryPage> {
  const shelf = shelfOf(scope, projectId)
  const isFresh = Date.now() - shelf.loadedAt < SKILL_LIBRARY_FRESH_MS
  if (!isForced && shelf.page && isFresh) return Promise.resolve(shelf.page)
  if (!shelf.loading) return startLoading(shelf, isForced)
  if (!isForced) return shelf.loading
  shelf.next ??= shelf.loading
    .catch(() => undefined)
    .then(() => {
      shelf.next = null
      return loadSkillLibrary(scope, projectId, true)
    })
  return shelf.next
}

function startLoading(shelf: Shelf, isForced: boolean): Promise<SkillLibraryPage> {
  const loading = codingApi
    .skillLibrary(shelf.projectId ?? undefined)
    .finally(() => {
      shelf.loading = null
    })
    .then((page) => {
      shelf.page = page
      shelf.loadedAt = Date.now()
      for (const changed of shelf.listeners) changed()
      if (isForced) overtakeOthers(shelf)
      return page
    })
  shelf.loading = loading
  return loading
}

/** Whoever forces a load has changed something, and that may concern all projects. */
function overtakeOthers(changed: Shelf): void {
  for (const shelf of shelves.values()) {
    if (shelf === changed || shelf.scope !== changed.scope) continue
    shelf.loadedAt = 0
    if (shelf.listeners.size > 0) {
      loadSkillLibrary(shelf.scope, shelf.projectId).catch(() => undefined)
    }
  }
}
