/** What the search palette offers, and where it leads. */
import { textOf } from '../../../shared/json'
import { searchBrisel, type SearchResult } from '../api/search'
import { datedResults, namedSearchRows, recentSearchRows } from '../state/search-items'
import { artifactOriginConversationId } from '../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { openArtifact } from '../state/artifacts/opened'
import { artifacts } from '../state/data/artifacts'
import { checkConversation } from '../state/settle/open-conversation'
import { selectTask } from '../state/navigation'
import { focusComposerAfterDialog } from '../state/store/composer'
import { projects } from '../state/store/projects'
import { listedTasks } from '../state/store/tasks'
import { screens } from './screens'

const fileOf = ({ type, id }: SearchResult): ArtifactRecord | undefined =>
  type === 'artifact' ? artifacts.get().find((file) => file.id === id) : undefined

/** The task to show for a result. Empty for kinds that only a screen of their own could show. */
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

/** A file outlives the task that made it. */
async function leadsSomewhere(result: SearchResult): Promise<boolean> {
  if (screenFor(result)) return true
  const id = taskIdOf(result)
  return id !== '' && (result.type !== 'artifact' || (await checkConversation(id)) === 'ok')
}

export async function search(
  query: string,
): Promise<{ readonly results: readonly SearchResult[] }> {
  const { results } = await searchBrisel(query)
  const isOffered = await Promise.all(results.map(leadsSomewhere))
  const offered = results.filter((_, at) => isOffered[at])
  return { results: datedResults(offered, listedTasks.get()) }
}

const canShow = (result: SearchResult): boolean =>
  taskIdOf(result) !== '' || screenFor(result) !== undefined

export const recentResults = (): readonly SearchResult[] =>
  recentSearchRows(listedTasks.get(), projects.get()).filter(canShow)

/** What can be told at once, without the server. */
export const namedResults = (query: string): readonly SearchResult[] =>
  namedSearchRows(query, listedTasks.get(), projects.get()).filter(canShow)

export function openSearchResult(result: SearchResult): void {
  const own = screenFor(result)
  if (own) return own.open(result)
  const file = fileOf(result)
  selectTask(taskIdOf(result))
  // Whoever closes the file again then comes to the composer.
  void focusComposerAfterDialog().then(() => file && openArtifact(file))
}
