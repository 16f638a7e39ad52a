/*
 * Renders the agent's answer as markdown and ties its figures to the files and steps they came
 * from. Sources are screened first, so that a reference which cannot be opened from this task is
 * taken out before the markdown gets it. A click on a source then goes through fileOf, which turns
 * what is left into an address and a title for the file viewer.
 */
import { memo, useMemo, useState } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import { attachmentRawUrl } from '../../../api/attachments'
import { projectFileDownloadUrl } from '../../../api/projects'
import { MarkdownContent } from '../../markdown/MarkdownContent'
import {
  figureSourcesForSteps,
  type FigureSource,
  type SourcedFigure,
} from '../../../lib/turn/figure-sources'
import type { FigureSourceTable, TurnStep } from '../../../lib/turn/types'
import { useTranscript, type ShownFile, type TranscriptFacts } from '../../chat/transcript-context'

export interface AnswerBodyProps {
  readonly text: string
  readonly id: string
  /** False while more of it may come. */
  readonly complete?: boolean
  readonly figureSources?: FigureSourceTable | null
  readonly steps: readonly TurnStep[]
  readonly onOpenStep?: (stepId: string) => void
}

type Place = Pick<TranscriptFacts, 'taskId' | 'projectId' | 'projectName'>

/** Leaves out what cannot be opened from this task. */
function sourcesFor(
  table: FigureSourceTable | null | undefined,
  steps: readonly TurnStep[],
  { taskId, projectId, projectName }: Place,
): readonly SourcedFigure[] | null {
  // A table that names no project counts as belonging to this one. If it names project "a" and the
  // task is in "b", its paths are dropped. Without a project name no path can be opened at all.
  const isOfProject =
    projectName !== null && (table?.project_id == null || table.project_id === projectId)
  // Works on a copy and clears only the references. The source itself stays, so its label and step
  // can still be used.
  const screen = (source: FigureSource): FigureSource => ({
    ...source,
    path: isOfProject ? source.path : null,
    attachment_id: attachmentRawUrl(projectName, taskId, source.attachment_id)
      ? source.attachment_id
      : null,
  })
  const figures = figureSourcesForSteps(table, steps)
  return figures?.map((figure) => ({ ...figure, sources: figure.sources.map(screen) })) ?? null
}

/**
 * A project path wins over an attachment. Null means that neither leads to a file.
 */
function fileOf(source: FigureSource, { taskId, projectName }: Place): ShownFile | null {
  // Runs on a click, outside rendering, where a hook could not be called.
  const t = sharedTranslator('chat')
  const note = t(source.stepId ? 'chatView.figureFile.noteWithStep' : 'chatView.figureFile.note')
  if (source.path && projectName) {
    return { url: projectFileDownloadUrl(projectName, source.path), title: source.path, note }
  }
  const url = attachmentRawUrl(projectName, taskId, source.attachment_id)
  return url ? { url, title: source.label || t('chatView.figureFile.attachedFile'), note } : null
}

/** What the agent answered. */
export const AnswerBody = memo(function AnswerBody(props: AnswerBodyProps) {
  const { text, id, complete = true, figureSources, steps } = props
  const { taskId, projectId, projectName, showFigureSources, viewFile } = useTranscript()
  // Depends on the single fields, because the object built for the call is new each time and would
  // defeat the memo.
  const sources = useMemo(
    () =>
      showFigureSources
        ? sourcesFor(figureSources, steps, { taskId, projectId, projectName })
        : null,
    [showFigureSources, figureSources, steps, taskId, projectId, projectName],
  )
  // Keeps one function between renders while the place and the viewer stay the same. A source
  // without a file is passed over silently.
  const viewSource = useMemo(
    () => (source: FigureSource) => {
      const file = fileOf(source, { taskId, projectId, projectName })
      if (file) viewFile(file)
    },
    [taskId, projectId, projectName, viewFile],
  )
  // All of it may come at once, with its end.
  const [wasLive] = useState(!complete)
  // Stands after the hooks, as their number must not change between renders. The component also
  // stays mounted while the text is empty, so it still knows that it began live when the text
  // arrives.
  if (text === '') return null
  return (
    <MarkdownContent
      isAssistant
      {...{ text, id, complete, wasLive }}
      conversationId={taskId}
      figureSources={sources}
      onViewFigureFile={viewSource}
      onOpenFigureStep={props.onOpenStep}
    />
  )
})
