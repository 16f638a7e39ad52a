/**
 * What somebody writes in place of a text, kept through whatever ends the page. It comes back only while
 * that text is the one it was written from: otherwise saving it would undo what others wrote since.
 */
import { parseJson } from '../../../shared/json'
import { getComposerDraft, setComposerDraft } from './composer-drafts'

/** The browser keeps a few million characters in all. */
const LONGEST = 200_000

const keyOf = (name: string): string => `text:${name}`

/** @param text null when nothing is being written any more */
export function keepTextDraft(name: string, from: string, text: string | null): void {
  const isKept = text !== null && text !== from && from.length + text.length <= LONGEST
  setComposerDraft(keyOf(name), isKept ? JSON.stringify([from, text]) : '')
}

export function keptTextDraft(name: string, from: string): string | null {
  const kept = parseJson(getComposerDraft(keyOf(name)))
  const [source, text]: readonly unknown[] = Array.isArray(kept) ? kept : []
  return source === from && typeof text === 'string' ? text : null
}
