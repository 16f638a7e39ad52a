import { createContext } from 'react'

/** Loads an image that the page cannot load by itself. */
export type LoadImage = (source: string) => Promise<Blob> | null | undefined

/** What the blocks of one answer share. */
export interface AnswerSettings {
  readonly id?: string
  /** False while more of the answer may come. */
  readonly complete: boolean
  /** The person was here while it was written. */
  readonly wasLive: boolean
  readonly conversationId: string | null
  readonly variant: 'assistant' | 'user'
  readonly enableForms: boolean
  readonly enableCharts: boolean
  readonly codeOverflowCue: boolean
  readonly showsImages: boolean
  readonly loadImage: LoadImage | null
}

/** Whether more of the very block around may come: its last line is not whole yet. */
export const GrowingContext = createContext(false)

export const AnswerContext = createContext<AnswerSettings>({
  complete: true,
  wasLive: false,
  conversationId: null,
  variant: 'assistant',
  enableForms: true,
  enableCharts: true,
  codeOverflowCue: false,
  showsImages: true,
  loadImage: null,
})
