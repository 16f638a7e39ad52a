import { createContext, useContext } from 'react'
import type { Health } from '../../api/core'
import type { ModelCatalog } from '../../lib/models/model-catalog'
import type { ChatHandlers } from './chat-props'

/** What all rows of a transcript share. It stays the same object while an answer streams. */
export interface TranscriptFacts {
  readonly taskId: string
  readonly projectPath: string
  /** Which agent the task was given to. */
  readonly harness: string | null
  readonly agentLabel: string
  readonly model: string | null
  readonly modelLabels?: ModelCatalog['modelLabels']
  readonly health?: Health
  readonly pane: boolean
  readonly handlers: ChatHandlers
}

export const TranscriptContext = createContext<TranscriptFacts | null>(null)

export function useTranscript(): TranscriptFacts {
  const facts = useContext(TranscriptContext)
  if (!facts) throw new Error('A row of a transcript stands outside of it.')
  return facts
}
