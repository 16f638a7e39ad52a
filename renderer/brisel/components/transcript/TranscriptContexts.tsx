/*
 * Gathers what the parts of a transcript need to know about its task, project, open artifact and
 * browser, and hands it down through four contexts. Values come from the task and from stores,
 * with the project filling in what the task lacks. In a pane the browser and sharing are withheld.
 */
import { useMemo, type ReactNode } from 'react'
import { useSameRecord } from '../../../lib/same-fields'
import { useStore } from '../../../lib/store'
import { projectFileDownloadUrl } from '../../api/projects'
import type { TaskRecord } from '../../lib/turn/types'
import type { ChatSend } from '../../state/actions/chat'
import { fileNameFromPath } from '../../state/auth-files'
import { openArtifact, openToShare, openedArtifact } from '../../state/artifacts/opened'
import { besideDocument } from '../../state/beside'
import { browserControls } from '../../state/browser/controls'
import { settings } from '../../state/data/settings'
import { projectOfTask, projects } from '../../state/store/projects'
import { ArtifactOpenerContext, BrowserContext, ImageSourceContext } from '../chat/contexts'
import { TranscriptContext, type ShownFile, type TranscriptFacts } from '../chat/transcript-context'

export interface TranscriptContextsProps {
  readonly task: TaskRecord
  readonly pane: boolean
  readonly send: ChatSend | null
  /**
   * Has to be the same function from one render to the next: a new one each time would make new
   * facts and a new image source, and redraw all that read them.
   */
  readonly viewFile: (file: ShownFile) => void
  readonly children: ReactNode
}

/** What rows and cards share. Each value stays the same object while an answer streams. */
export function TranscriptContexts(props: TranscriptContextsProps) {
  const { task, pane, send, viewFile } = props
  // The project is found anew when the list of projects changes.
  useStore(projects)
  const project = projectOfTask(task)
  const shown = useStore(besideDocument)
  const opened = useStore(openedArtifact)
  const browser = useStore(browserControls)
  const projectName = project?.name ?? task.projectName ?? null
  // An empty path on the task also gives way to that of the project, which ?? would not allow; the
  // name above yields only when it is null or undefined.
  const projectPath = task.projectPath || project?.path || ''
  // The setting counts as on until it is explicitly false, so a missing one shows the sources.
  const facts = useSameRecord<TranscriptFacts>({
    taskId: task.id,
    harness: task.harness ?? null,
    projectId: task.projectId ?? project?.id ?? null,
    projectName,
    projectPath,
    showFigureSources: useStore(settings).showFigureSources !== false,
    viewFile,
    model: task.model ?? null,
    pane,
    send,
  })
  const images = useMemo(() => {
    const onOpen = (path: string) =>
      viewFile({
        url: projectFileDownloadUrl(projectName ?? '', path),
        title: fileNameFromPath(path),
      })
    return { projectName, projectPath, onOpen }
  }, [projectName, projectPath, viewFile])
  // An artifact that was opened goes before the document shown beside the chat; with neither it is
  // null.
  const shownPath = (opened ?? shown)?.artifact.path ?? null
  const opener = useMemo(
    () => ({ open: openArtifact, shownPath, share: pane ? null : openToShare }),
    [pane, shownPath],
  )
  // The children are passed through as they came. When only a store changes here, React finds the
  // same elements and redraws just those that read a changed context.
  return (
    <TranscriptContext value={facts}>
      <ImageSourceContext value={images}>
        <ArtifactOpenerContext value={opener}>
          <BrowserContext value={pane ? null : browser}>{props.children}</BrowserContext>
        </ArtifactOpenerContext>
      </ImageSourceContext>
    </TranscriptContext>
  )
}
