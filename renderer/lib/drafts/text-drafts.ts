/**
 * What somebody writes in place of a text, kept through whatever ends the page. It comes back onto the text
 * that stands there then, together with what others wrote meanwhile.
 */
import { asList, parseJson } from '../../../shared/json'
import { mergeWritten } from '../merge-changes'
import { getComposerDraft, setComposerDraft } from './composer-drafts'

/** The browser keeps a few million characters in all. */
const LONGEST = 200_000

const keyOf = (name: string): string => `text:${name}`

/** @param text null when nothing is being written any more */
export function keepTextDraft(name: string, from: string, text: string | null): void {
  const isKept = text !== null && text !== from && from.length + text.length <= LONGEST
  setComposerDraft(keyOf(name), isKept ? JSON.stringify([from, text]) : '')
}

/** @param now what stands there */
export function keptTextDraft(name: string, now: string): string | null {
  const kept = parseJson(getComposerDraft(keyOf(name)))
  const [from, written] = asList(kept)
  if (typeof from !== 'string' || typeof written !== 'string') return null
  const text = from === now ? written : mergeWritten(from, now, written)
  return text === now ? null : text
}
