import { createContext } from 'react'

/**
 * Notes what would change if a field handed its text over now, so that it is there after an app that ended in
 * the middle of a word. Null once the field has done so.
 */
type NoteField = (field: string, handOver: (() => unknown) | null) => void

export const TypingNotesContext = createContext<NoteField | null>(null)
