/** What the search palette offers, and where it leads. */
import { textOf } from '../../../shared/json'
import { searchBrisel, type SearchResult } from '../api/search'
import { datedResults, namedSearchRows, recentSearchRows } from '../state/search-items'
import { artifactOriginConversationId } from '../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { artifacts } from '../state/data/artifacts'
import { checkConversation } from '../state/settle/open-conversation'
import { navigateTo, selectTask } from '../state/navigation'
import { focusComposerAfterDialog } from '../state/store/composer'
import { projects } from '../state/store/projects'
import { listedTasks } from '../state/store/tasks'
import { screens } from './screens'

const fileOf = ({ type, id }: SearchResult): ArtifactRecord | undefined =>
  type === 'artifact' ? artifacts.get().find((file) => file.id === id) : undefined

/** The task to show for a result. Empty for what belongs to none. */
function taskIdOf(result: SearchResult): string {
  const { type = '', id = '', route, sessionId } = result
  switch (type) {
    case 'task':
      return id
    case 'pin':
      return route === 'task' ? id : ''
    case 'attachment':
      return textOf(sessionId)
    case 'artifact':
      return artifactOriginConversationId(fileOf(result) ?? {})
    default:
      return ''
  }
}

/** The screen that shows a result of this kind by itself. */
const screenFor = ({ type }: SearchResult) =>
  Object.values(screens).find(({ finds }) => finds?.type === type)?.finds

/** A file outlives the task that made it, and stands then on the screen of all files. */
async function withFate(result: SearchResult): Promise<SearchResult> {
  const id = result.type === 'artifact' ? taskIdOf(result) : ''
  const isTaskGone = id !== '' && (await checkConversation(id)) !== 'ok'
  return { ...result, isTaskGone }
}

export async function search(
  query: string,
  signal: AbortSignal,
): Promise<{ readonly results: readonly SearchResult[] }> {
  const { results } = await searchBrisel(query, signal)
  return { results: datedResults(await Promise.all(results.map(withFate)), listedTasks.get()) }
}

export const recentResults = (): readonly SearchResult[] =>
  recentSearchRows(listedTasks.get(), projects.get())

/** What can be told at once, without the server. */
export const namedResults = (query: string): readonly SearchResult[] =>
  namedSearchRows(query, listedTasks.get(), projects.get())

export function openSearchResult(result: SearchResult): void {
  const own = screenFor(result)
  if (own) return own.open(result)
  const file = fileOf(result)
  const taskId = result['isTaskGone'] === true ? '' : taskIdOf(result)
  if (taskId) selectTask(taskId)
  else navigateTo('artifacts')
  // Whoever closes the file again then comes to the composer.
  void focusComposerAfterDialog().then(() => file && openFile(file))
}

/** Home needs nothing of what opens files. */
const openFile = async (file: ArtifactRecord): Promise<void> =>
  (await import('../components/artifact/open-best')).openBest(file)
