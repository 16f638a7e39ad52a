import { createContext, useContext } from 'react'
import type { ChatSend } from '../../state/actions/chat'

/** A file of the project or of the task, as the person looks it up from an answer. */
export interface ShownFile {
  readonly url: string
  readonly title: string
  readonly note?: string
}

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
  readonly model: string | null
  /** One side of a comparison: it can be read, and nothing in it changed. */
  readonly pane: boolean
  /** Null where the task takes no messages. */
  readonly send: ChatSend | null
}

export const TranscriptContext = createContext<TranscriptFacts | null>(null)

export function useTranscript(): TranscriptFacts {
  const facts = useContext(TranscriptContext)
  if (!facts) throw new Error('A row of a transcript stands outside of it.')
  return facts
}
