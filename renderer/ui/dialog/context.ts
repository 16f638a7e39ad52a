import { createContext } from 'react'

export interface ModalContextValue {
  readonly dismissible: boolean
  /** Where the dialog looks for its name when its owner gives none. */
  readonly titleId?: string
  readonly messageId?: string
}

export const ModalContext = createContext<ModalContextValue>({ dismissible: true })
