/*
 * Gathers what the parts of a transcript need from the chat's props and hands it down through five
 * contexts, so rows and cards need not get it as props. Values that are objects made here are kept
 * from one draw to the next while their parts are unchanged, because a new object would redraw
 * every reader of its context.
 */
import { useMemo, type ReactNode } from 'react'
import { projectFileDownloadUrl } from '../../api/projects'
import {
  ApprovalContext,
  ArtifactOpenerContext,
  ImageSourceContext,
} from '../../components/chat/contexts'
import { fileNameFromPath } from '../../state/auth-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { ApprovalSettings } from '../../lib/turn/browser-approvals'
import type { ChatHandlers, ChatViewProps } from '../../state/chat-props'
import type { ShownFile } from './FileDialog'
import { useSameRecord } from '../../../lib/same-fields'
import { HealthContext, TranscriptContext, type TranscriptFacts } from './transcript-context'

/**
 * Stands outside the component so that the default is one and the same object at each draw; a
 * literal in the parameter list would be a new one each time.
 */
const ASK: ApprovalSettings = { askToApprove: true, approvalsOffAtMs: null }

export interface ChatContextsProps {
  readonly chat: ChatViewProps
  /** The chat's handlers, each the same function for good. */
  readonly handlers: ChatHandlers
  readonly openArtifact: (artifact: ArtifactRecord) => void
  readonly shownArtifact: ArtifactRecord | null
  readonly viewFile: (file: ShownFile) => void
  readonly children: ReactNode
}

/** What rows and cards share. Each value stays the same object while an answer streams. */
export function ChatContexts(props: ChatContextsProps) {
  const { handlers, openArtifact, viewFile } = props
  const { task, project, health, model = null, modelLabels, pane = false } = props.chat
  const { agentLabel = 'Vekko', approvals = ASK, showFigureSources = true } = props.chat
  const projectName = project?.name ?? task.projectName ?? null
  // The task's own path comes first here, while for the name the project comes first. The || also
  // passes over an empty string, which ?? would keep.
  const projectPath = task.projectPath || project?.path || ''
  // The literal is new at each draw. useSameRecord compares its fields, so a field given as a
  // fresh object or function would undo the saving.
  const facts = useSameRecord<TranscriptFacts>({
    taskId: task.id,
    harness: task.harness ?? null,
    projectId: task.projectId ?? project?.id ?? null,
    projectName,
    projectPath,
    showFigureSources,
    viewFile,
    agentLabel,
    model,
    modelLabels,
    pane,
    handlers,
  })
  const images = useMemo(() => {
    const onOpen = (path: string) =>
      viewFile({
        url: projectFileDownloadUrl(projectName ?? '', path),
        title: fileNameFromPath(path),
      })
    return { projectName, projectPath, onOpen }
  }, [projectName, projectPath, viewFile])
  const approval = useSameRecord({
    settings: approvals,
    saveAskToApprove: handlers.onSaveAskToApprove ?? null,
  })
  // Taken out of the record so that the memo below depends on a string: a new record with the same
  // path leaves the opener as it is.
  const shownPath = props.shownArtifact?.path ?? null
  // In a pane there is no opener at all, so readers of this context have to cope with null.
  const opener = useMemo(
    () => (pane ? null : { open: openArtifact, shownPath, share: null }),
    [pane, openArtifact, shownPath],
  )
  return (
    <TranscriptContext value={facts}>
      <HealthContext value={health}>
        <ImageSourceContext value={images}>
          <ApprovalContext value={approval}>
            <ArtifactOpenerContext value={opener}>{props.children}</ArtifactOpenerContext>
          </ApprovalContext>
        </ImageSourceContext>
      </HealthContext>
    </TranscriptContext>
  )
}
