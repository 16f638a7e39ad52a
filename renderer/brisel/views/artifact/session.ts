/** What goes on with one artifact while it is open. */
import { createContext, useContext } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { createStore, useStore, type Store } from '../../../lib/store'
import { createPagePort, type PagePort } from '../../components/artifact/page-port'
import type { ArtifactCapabilities } from '../../api/artifact-workspace'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import {
  addPageProblem,
  readPageProblem,
  type PageProblem,
} from '../../lib/artifacts/page-problems'
import type { OpenedArtifact } from '../../state/artifacts/opened'
import { offerForChecks, type CheckResult } from '../../state/data/page-checks'
import { createQuickEdits, type QuickEdits } from '../../state/artifacts/quick-edits'
import { countAsked } from '../../state/artifacts/quick-requests'
import { readLayer, rememberLayer, type ViewerLayer } from '../../state/artifacts/viewer-layers'
import { createWorkspace, isDirty, type Workspace } from '../../state/artifacts/workspace'
import { confirm } from '../../state/dialogs'
import { createCanvas, type Canvas } from './edit/canvas'
import { reloadArtifacts } from '../../state/data/artifacts'
import { sendFromArtifact } from '../../state/send/from-artifact'
import { newTaskPicks } from '../../state/store/composer'
import { findTask } from '../../state/store/tasks'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'

export interface ViewerSession {
  readonly opened: OpenedArtifact
  /** The task in which the agent hears of the artifact. */
  readonly taskId: string | null
  readonly page: PagePort
  readonly problems: Store<readonly PageProblem[]>
  /** How often the person or the agent had it loaded again. */
  readonly reloads: Store<number>
  readonly reload: () => void
  /** To be called each time when the page has loaded. */
  readonly noteLoaded: () => void
  /** What went wrong last. Empty once the person has gone on. */
  readonly failure: Store<string>
  readonly workspace: Workspace
  readonly quickEdits: QuickEdits
  readonly canvas: Canvas
  /** A page's source is open in place of the page. */
  readonly isSourceShown: Store<boolean>
  readonly layer: Store<ViewerLayer | null>
  /** Opens it, or closes the one that is open. Asks before typed changes would be lost. */
  readonly toggleLayer: (layer: ViewerLayer) => void
  /** Lasts until the returned function is called. */
  readonly begin: () => () => void
}

const NO_PROBLEMS: readonly PageProblem[] = []
/** Scripts that run late fail late. */
const SETTLE_MS = 3000

export function createViewerSession(opened: OpenedArtifact): ViewerSession {
  const { artifact } = opened
  const taskId = opened.taskId ?? (artifactOriginConversationId(artifact) || null)
  const page = createPagePort()
  const problems = createStore(NO_PROBLEMS)
  const reloads = createStore(0)
  const reload = () => reloads.set(reloads.get() + 1)
  const loaded = new Set<() => void>()
  const layer = createStore(readLayer())
  const workspace = createWorkspace(artifact, () => void reloadArtifacts())

  const quickEdits = createQuickEdits(artifact, {
    headRevisionId: () => workspace.state.get().source?.revision.id ?? '',
    isDirect: () => workspace.state.get().source?.capabilities?.quickEditDirect !== false,
    picks() {
      const task = taskId === null ? undefined : findTask(taskId)
      const picks = task ? { model: task.model, effort: task.reasoningEffort } : newTaskPicks.get()
      const isRouted = !picks.model || picks.model === MODEL_ROUTER_ID
      return { model: isRouted ? null : picks.model, reasoningEffort: picks.effort || null }
    },
    conversationId: () => taskId,
    countInChat: (prompt) => countAsked(findTask(taskId ?? '')?.messages ?? [], prompt),
    continueInChat: (prompt, attachments) =>
      sendFromArtifact({
        artifact,
        prompt,
        conversationId: taskId,
        attachments,
        inBackground: true,
      }),
    onChanged() {
      void workspace.load()
      void reloadArtifacts()
    },
  })

  async function check(deadline: number): Promise<CheckResult> {
    const isLoaded = await new Promise<boolean>((resolve) => {
      const done = () => resolve(true)
      loaded.add(done)
      setTimeout(
        () => {
          loaded.delete(done)
          resolve(false)
        },
        deadline - SETTLE_MS - Date.now(),
      )
      reload()
    })
    if (!isLoaded) return { status: 'unavailable' }
    await new Promise((resolve) => setTimeout(resolve, SETTLE_MS))
    const errors = problems.get()
    return errors.length > 0 ? { status: 'failed', errors } : { status: 'passed' }
  }

  return {
    opened,
    taskId,
    page,
    problems,
    reloads,
    reload,
    noteLoaded() {
      for (const done of loaded) done()
      loaded.clear()
    },
    failure: createStore(''),
    workspace,
    quickEdits,
    canvas: createCanvas({
      onEdit: workspace.edit,
      onSave: (text) => void workspace.save(text),
      onView: () => {},
    }),
    isSourceShown: createStore(false),
    layer,
    toggleLayer(name) {
      void (async () => {
        const before = layer.get()
        if (before === 'source' && !(await discardChanges(workspace))) return
        const next = before === name ? null : name
        rememberLayer(next)
        layer.set(next)
      })()
    },
    begin() {
      const ends = [
        page.listen((message) => {
          if (message['type'] === 'document-start') return problems.set(NO_PROBLEMS)
          const problem = readPageProblem(message)
          if (problem) problems.set(addPageProblem(problems.get(), problem))
        }),
        artifact.slug ? offerForChecks(artifact.slug, check) : () => {},
        workspace.close,
        quickEdits.close,
      ]
      void workspace.load()
      return () => {
        for (const end of ends) end()
      }
    },
  }
}

/** Answers false when the person would rather go on with them. */
async function discardChanges(workspace: Workspace): Promise<boolean> {
  if (!isDirty(workspace.state.get())) return true
  const t = sharedTranslator('artifacts')
  const goesOn = await confirm({
    title: t('layers.sourceOffPrompt.title'),
    message: t('layers.sourceOffPrompt.message'),
    confirmLabel: t('layers.sourceOffPrompt.confirmLabel'),
    cancelLabel: t('viewer.keepEditing'),
    destructive: true,
  })
  if (goesOn) workspace.discard()
  return goesOn
}

export const SessionContext = createContext<ViewerSession | null>(null)

export function useSession(): ViewerSession {
  const session = useContext(SessionContext)
  if (!session) throw new Error('This part belongs into an open artifact')
  return session
}

/** What the person may do with it. The server's word counts, until it is there the list's. */
export function useCapabilities(): ArtifactCapabilities {
  const { workspace, opened } = useSession()
  return useStore(workspace.state).source?.capabilities ?? opened.artifact.capabilities ?? {}
}
