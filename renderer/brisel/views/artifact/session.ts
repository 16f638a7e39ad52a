/** What goes on with one artifact while it is open. */
import { createContext, useContext } from 'react'
import { createStore, type Store } from '../../../lib/store'
import { createPagePort, type PagePort } from '../../components/artifact/page-port'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  addPageProblem,
  readPageProblem,
  type PageProblem,
} from '../../lib/artifacts/page-problems'

export interface ViewerSession {
  /** As it was when it was opened. */
  readonly artifact: ArtifactRecord
  readonly page: PagePort
  readonly problems: Store<readonly PageProblem[]>
  /** How often the person or the agent had it loaded again. */
  readonly reloads: Store<number>
  /** What went wrong last. Empty once the person has gone on. */
  readonly failure: Store<string>
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

const NO_PROBLEMS: readonly PageProblem[] = []

export function createViewerSession(artifact: ArtifactRecord): ViewerSession {
  const page = createPagePort()
  const problems = createStore(NO_PROBLEMS)
  return {
    artifact,
    page,
    problems,
    reloads: createStore(0),
    failure: createStore(''),
    begin: () =>
      page.listen((message) => {
        if (message['type'] === 'document-start') return problems.set(NO_PROBLEMS)
        const problem = readPageProblem(message)
        if (problem) problems.set(addPageProblem(problems.get(), problem))
      }),
  }
}

export const SessionContext = createContext<ViewerSession | null>(null)

export function useSession(): ViewerSession {
  const session = useContext(SessionContext)
  if (!session) throw new Error('This part belongs into an open artifact')
  return session
}
