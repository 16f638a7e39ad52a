/** How much the agent remembers for each project, for those that are looked at. */
import { createStore } from '../../../lib/store'
import { fetchMemory } from '../../api/memory'
import { countUserMemoryFiles } from '../../lib/memory-files'
import type { ProjectRecord } from '../../lib/projects'

type Counts = ReadonlyMap<string, number>

/** By the project's id. */
export const projectMemories = createStore<Counts>(new Map())

/** What cannot be had counts as none. */
export async function countProjectMemories({ id }: ProjectRecord): Promise<void> {
  if (!id) return
  const count = await fetchMemory({ id }).then(countUserMemoryFiles, () => 0)
  if (projectMemories.get().get(id) === count) return
  projectMemories.set(new Map([...projectMemories.get(), [id, count]]))
}
