import { useEffect } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { readStored, writeStored } from '../../../lib/storage'
import { changerOf, createStore, useStore } from '../../../lib/store'
import { codingApi } from '../../api/coding/client'
import type { CodeProject } from '../../api/coding/records/projects'

const LAST_PROJECT = 'verdile-code:last-project'
/** In place of an id, where the person wants to work without a project. */
const NO_PROJECT = '__no_code_project__'

interface CodeProjects {
  readonly projects: readonly CodeProject[]
  readonly selectedId: string | null
  readonly loading: boolean
  readonly error: string
}

const codeProjects = createStore<CodeProjects>({
  projects: [],
  selectedId: null,
  loading: true,
  error: '',
})
const change = changerOf(codeProjects)

function chosenId(projects: readonly CodeProject[], preferredId: string | null): string | null {
  const isThere = (id: string | null) => projects.some((project) => project.id === id)
  const { selectedId } = codeProjects.get()
  const last = readStored(LAST_PROJECT)
  if (last === NO_PROJECT && !isThere(preferredId) && !isThere(selectedId)) return null
  return [preferredId, selectedId, last].find(isThere) ?? projects[0]?.id ?? null
}

const look = createLatest()

/** @param preferredId selects this one, where it still exists */
export async function loadCodeProjects(preferredId: string | null = null): Promise<void> {
  const isLatest = look()
  try {
    const projects = await codingApi.projects()
    if (!isLatest()) return
    change({ projects, selectedId: chosenId(projects, preferredId), loading: false, error: '' })
  } catch (failure) {
    if (!isLatest()) return
    const error = messageOf(failure, sharedTranslator('code')('projects.loadFailed'))
    change({ loading: false, error })
  }
}

/** Null: tasks begin without a project. */
export function selectCodeProject(id: string | null): void {
  change({ selectedId: id })
  writeStored(LAST_PROJECT, id ?? NO_PROJECT)
}

/** What a new project has where the person says nothing else. */
const NEW_PROJECT = {
  connections: [],
  environment: { variables: {}, port_names: ['PORT'] },
  skill_sources: [],
  default_engine_id: 'codex',
  default_model: 'gpt',
  default_reasoning_effort: null,
  permission_mode: 'supervised',
}

/** @param existing null for a new one */
export async function saveCodeProject(
  existing: CodeProject | null,
  fields: object,
): Promise<CodeProject> {
  const saved = existing
    ? await codingApi.updateProject(existing.id, fields)
    : await codingApi.createProject({ ...NEW_PROJECT, ...fields })
  selectCodeProject(saved.id)
  await loadCodeProjects(saved.id)
  return saved
}

export const replaceCodeProject = (project: CodeProject): void =>
  change({
    projects: codeProjects.get().projects.map((one) => (one.id === project.id ? project : one)),
  })

export async function removeCodeProject(id: string): Promise<void> {
  await codingApi.deleteProject(id)
  if (codeProjects.get().selectedId === id) change({ selectedId: null })
  await loadCodeProjects()
}

/** Reads the person's projects. @param preferredId that of the task that is open */
export function useCodeProjects(preferredId: string | null) {
  useEffect(() => void loadCodeProjects(preferredId), [preferredId])
  return useKnownProjects()
}

/** The projects as they are known, for those who only show them. */
export function useKnownProjects() {
  const state = useStore(codeProjects)
  const selected = state.projects.find(({ id }) => id === state.selectedId) ?? null
  return { ...state, selected }
}
