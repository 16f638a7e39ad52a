/*
 * Turns the server's loose memory records into typed files and groups them into sorted sections
 * for display. Records pass through `toMemoryFile`, which fills gaps and looks up the project's
 * name, and are then gathered by scope and project. The resulting sections are what counting and
 * lookup work on, and a file is found again by the `path` built here.
 */
import { isRecord, type JsonRecord, recordsOf, textOf } from '../../../shared/json'
import { sharedTranslator } from '../../lib/i18n'
import { compareNames } from './compare-names'
import type { ProjectRecord } from './projects'

/** A scope as the server knows it. "managed" is what the organisation gives everybody. */
export const normalizeMemoryScope = (scope: unknown): string => {
  // Case does not matter, "deployment" and "managed" are one scope, and an empty name means
  // "global". Other names pass through as they are.
  const name = textOf(scope).toLowerCase()
  return name === 'deployment' ? 'managed' : name || 'global'
}

export type MemoryScopeLabel = 'Global' | 'Deployment' | 'Project'

/**
 * A scope that is neither project nor managed is labelled "Global".
 */
export const memoryScopeLabel = (scope: unknown): MemoryScopeLabel => {
  const known = normalizeMemoryScope(scope)
  return known === 'project' ? 'Project' : known === 'managed' ? 'Deployment' : 'Global'
}

/**
 * Ranks for sorting sections, lowest first.
 */
export const MEMORY_SCOPE_ORDER = { Global: 0, Deployment: 1, Project: 2 } as const

export interface MemoryFile {
  readonly category: string
  readonly content: string
  /** How it begins. */
  readonly preview: string
  readonly scope: MemoryScopeLabel
  readonly projectId: string | null
  readonly projectName: string | null
  /** Tells it from all others. */
  readonly path: string
  readonly attribution: JsonRecord | null
  readonly capabilities: JsonRecord | null
}

export interface MemorySection {
  readonly scope: MemoryScopeLabel
  readonly projectId: string | null
  readonly projectName: string | null
  readonly files: readonly MemoryFile[]
}

export interface GroupedMemory {
  readonly sections: readonly MemorySection[]
}

const PREVIEW_LENGTH = 200

function toMemoryFile(entry: JsonRecord, projects: readonly ProjectRecord[]): MemoryFile {
  const scope = memoryScopeLabel(entry['scope'])
  // Either spelling of the key is read; an empty id counts as none.
  const projectId = textOf(entry['project_id']) || textOf(entry['projectId']) || null
  const category = textOf(entry['category'])
  const content = textOf(entry['content'])
  const { attribution, capabilities } = entry
  return {
    category,
    content,
    preview: content.slice(0, PREVIEW_LENGTH),
    scope,
    projectId,
    projectName: projects.find(({ id }) => projectId && id === projectId)?.name ?? null,
    path: `${scope}:${projectId ?? 'global'}:${category}`,
    attribution: isRecord(attribution) ? attribution : null,
    capabilities: isRecord(capabilities) ? capabilities : null,
  }
}

/** Puts what the agent remembers into a section for each scope and project. */
export function groupMemoryFiles(
  entries: unknown,
  projects: readonly ProjectRecord[],
): GroupedMemory {
  // Keeps the order in which groups first appear, until the sections are sorted below.
  const groups = new Map<string, MemoryFile[]>()
  for (const entry of recordsOf(entries)) {
    const file = toMemoryFile(entry, projects)
    const key = `${normalizeMemoryScope(entry['scope'])}:${file.projectId ?? 'global'}`
    groups.set(key, [...(groups.get(key) ?? []), file])
  }
  const sections = [...groups.values()].flatMap((files) => {
    const [first] = files
    if (!first) return []
    // The files of a group share scope and project id, so the first can speak for them all.
    const { scope, projectId, projectName } = first
    const sorted = files.toSorted((a, b) => compareNames(a.category, b.category))
    return [{ scope, projectId, projectName, files: sorted }]
  })
  // Equal ranks give 0, which lets `||` go on to the project's name; a section without a name
  // compares as empty text.
  return {
    sections: sections.toSorted(
      (a, b) =>
        MEMORY_SCOPE_ORDER[a.scope] - MEMORY_SCOPE_ORDER[b.scope] ||
        compareNames(a.projectName ?? '', b.projectName ?? ''),
    ),
  }
}

const KINDS = ['lessons', 'rules', 'profile'] as const

/** @public for the memories screen */
export const memoryCategoryTitle = (category: string | null | undefined): string => {
  // "rules" with blanks around it gets the translated title, while "notes" has none and becomes
  // "Notes".
  const name = (category ?? '').trim()
  const kind = KINDS.find((known) => known === name)
  return kind
    ? sharedTranslator('library')(`memoryKinds.${kind}`)
    : name.charAt(0).toUpperCase() + name.slice(1)
}

/** How many the person has; what the organisation manages does not count. */
export const countUserMemoryFiles = ({ sections }: GroupedMemory): number =>
  sections
    .filter(({ scope }) => scope !== 'Deployment')
    .flatMap(({ files }) => files)
    .filter(({ content }) => content.trim() !== '').length

/**
 * Null for an empty path as well as for one that no file has.
 */
export const findMemoryFile = (
  sections: readonly MemorySection[],
  path: string | null | undefined,
): MemoryFile | null =>
  (path && sections.flatMap(({ files }) => files).find((file) => file.path === path)) || null
