import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { isWindowVisible, onWindowVisibilityChange } from '../../../lib/page/window-visibility'
import { changerOf, type Store } from '../../../lib/store'
import { sameArtifact } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { artifacts } from '../data/artifacts'
import type { PublishState } from './publication'

interface Followed {
  readonly state: Store<PublishState>
  /** An organisation's server says in its lists alone whether there is a page. */
  readonly orgMode: boolean
  /** Makes an answer that is under way too late. */
  readonly ask: () => unknown
  readonly refresh: () => Promise<void>
}

/** Keeps step with what others do with an artifact's link. Gives back how to end it. */
export function followPublication(
  artifact: ArtifactRecord,
  { state, orgMode, ask, refresh }: Followed,
): () => void {
  const set = changerOf(state)
  const look = () => {
    if (isWindowVisible()) void refresh()
  }
  /** Answers whether the lists know something else of it. */
  const follow = (): boolean => {
    const listed = artifacts.get().find((one) => sameArtifact(one, artifact))
    const { publishedUrl, modified, phase } = state.get()
    if (!listed || phase !== 'idle') return false
    if (listed.modified !== undefined && listed.modified !== modified) {
      set({ modified: listed.modified })
    }
    const url = listed.publishedUrl ?? ''
    if (url === publishedUrl) return false
    // Somebody shared it, or took it back, elsewhere. It counts as shared until the server denies it.
    if (url || orgMode) set({ publishedUrl: url, accessLoaded: false, accessLoadFailed: false })
    return true
  }
  const ends = [
    ask,
    onEvent(window, 'focus', look),
    onWindowVisibilityChange(look),
    artifacts.subscribe(() => follow() && look()),
  ]
  follow()
  look()
  return endAll(ends)
}
