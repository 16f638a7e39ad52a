import { createContext, useContext } from 'react'
import type { Health } from '../../api/core'
import type { ModelCatalog } from '../../lib/models/model-catalog'
import type { ChatHandlers } from '../../state/chat-props'
import type { ShownFile } from './FileDialog'

/** What all rows of a transcript share. It stays the same object while an answer streams. */
export interface TranscriptFacts {
  readonly taskId: string
  readonly projectId: string | null
  readonly projectName: string | null
  readonly projectPath: string
  readonly showFigureSources: boolean
  readonly viewFile: (file: ShownFile) => void
  /** Which agent the task was given to. */
  readonly harness: string | null
  readonly agentLabel: string
  readonly model: string | null
  readonly modelLabels?: ModelCatalog['modelLabels']
  readonly pane: boolean
  readonly handlers: ChatHandlers
}

export const TranscriptContext = createContext<TranscriptFacts | null>(null)

/** Changes every few seconds: for the rare row that tells of it. */
export const HealthContext = createContext<Health | undefined>(undefined)

export function useTranscript(): TranscriptFacts {
  const facts = useContext(TranscriptContext)
  if (!facts) throw new Error('A row of a transcript stands outside of it.')
  return facts
}
