import { useEffect, useEffectEvent, useRef } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import type { PromptReference, SourceContext } from '../../../api/coding/records/session'
import { useComposerDraft } from '../../../components/chat/composer-draft'
import { localFileReferences, mergePromptReferences } from '../../composer/parts/references'
import {
  readTaskDraft,
  taskDraftKey,
  useDraftReferences,
  writeDraftReferences,
  writeDraftText,
} from '../../composer/task-draft'

/** In place of a task's id. What was written stays when the person looks elsewhere, or the App ends. */
export const NEW_TASK = 'new'

/** What a task about linked work begins with, until the person says it better. */
export function sourcePromptText(sources: readonly SourceContext[]): string {
  const t = sharedTranslator('code')
  const [first] = sources
  if (!first) return ''
  return sources.length === 1
    ? t('newTaskDraft.sourcePromptOne', { id: first.external_id, title: first.title })
    : t('newTaskDraft.sourcePromptMany', { count: sources.length })
}

/** The task has begun: the next one is written anew. What was typed since stays. */
export function clearNewTaskPrompt(prompt: string): void {
  if (readTaskDraft(NEW_TASK).text.trim() !== prompt) return
  writeDraftText(NEW_TASK, '')
  writeDraftReferences(NEW_TASK, () => [])
}

/** What the person asks for, with its files. */
export function useNewTaskPrompt(
  sources: readonly SourceContext[],
  onFileError: (error: string) => void,
) {
  const [text, setText] = useComposerDraft(taskDraftKey(NEW_TASK))
  const references = useDraftReferences(NEW_TASK)
  const generated = sourcePromptText(sources)
  const written = useRef('')
  const follow = useEffectEvent(() => {
    const isOwn = text.trim() !== '' && text !== written.current
    if (generated !== written.current && !isOwn) setText(generated)
    written.current = generated
  })
  useEffect(() => follow(), [generated])
  useEffect(
    () => () => {
      // The work that it names is no longer linked on the next screen.
      if (written.current && readTaskDraft(NEW_TASK).text === written.current) {
        writeDraftText(NEW_TASK, '')
      }
    },
    [],
  )
  return {
    text,
    setText,
    references: references as readonly PromptReference[],
    attach(files: readonly File[]) {
      if (files.length === 0) return
      const found = localFileReferences(files)
      onFileError(found.ok ? '' : found.reason)
      if (!found.ok) return
      writeDraftReferences(NEW_TASK, (now) => mergePromptReferences(now, found.references))
    },
    detach: (path: string) =>
      writeDraftReferences(NEW_TASK, (now) => now.filter((one) => one.path !== path)),
  }
}
