/** What the search palette offers, and where it leads. */
import { searchBrisel, type SearchResult } from '../../api/conversations'
import { recentSearchRows } from '../search-items'
import { nextPaint } from '../../../lib/frame-scheduler'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { textOf } from '../../lib/records'
import { artifacts } from '../data/artifacts'
import { checkConversation } from '../data/open-conversation'
import { selectTask } from '../navigation'
import { focusComposerAfterDialog } from '../store/composer'
import { projects } from '../store/projects'
import { fileBeside } from '../store/shown-conversation'
import { listedTasks } from '../store/tasks'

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

/** A file outlives the task that made it. */
async function leadsToTask(result: SearchResult): Promise<boolean> {
  const id = taskIdOf(result)
  return id !== '' && (result.type !== 'artifact' || (await checkConversation(id)) === 'ok')
}

export async function search(
  query: string,
): Promise<{ readonly results: readonly SearchResult[] }> {
  const { results } = await searchBrisel(query)
  const isOffered = await Promise.all(results.map(leadsToTask))
  return { results: results.filter((_, at) => isOffered[at]) }
}

export const recentResults = (): readonly SearchResult[] =>
  recentSearchRows(listedTasks.get(), projects.get()).filter((result) => taskIdOf(result) !== '')

export function openSearchResult(result: SearchResult): void {
  const file = fileOf(result)
  selectTask(taskIdOf(result))
  void focusComposerAfterDialog()
  // Whoever closes the file again then comes to the composer.
  if (file) void nextPaint().then(() => fileBeside.set({ ...file }))
}
