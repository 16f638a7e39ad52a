/** Texts of what is on the screen, for the agent that talks with the person. */
import { asRecord, isRecord, type JsonRecord, textOf } from '../../../../shared/json'
import { cut } from '../../../lib/cut'

const MOST_TEXT = 2000
const LINE_LENGTH = 200
const MOST_EXCERPT = 1500

const inOneLine = (text: string, most: number): string =>
  cut(text.replace(/\s+/g, ' ').trim(), most)

/** What people read on a page. */
export function visibleText(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  for (const hidden of body.querySelectorAll('script, style, noscript, template')) hidden.remove()
  // The last word of one part must not run into the first of the next.
  for (const element of body.querySelectorAll('*')) element.append(' ')
  return body.textContent
}

export interface OpenArtifact {
  readonly title: string
  readonly type: string
  /** Null while it is being read. */
  readonly text: string | null
}

export function openArtifactLines({ title, type, text }: OpenArtifact): readonly string[] {
  const shown = inOneLine(text ?? '', MOST_TEXT)
  const state =
    text === null
      ? 'Its text is still being read: ask again in a moment.'
      : shown === ''
        ? 'No text of it can be read.'
        : 'The start of its visible text:'
  const name = `"${title || 'Untitled'}"${type ? ` (${type})` : ''}`
  const lines = Array.from({ length: Math.ceil(shown.length / LINE_LENGTH) }, (_, index) =>
    shown.slice(index * LINE_LENGTH, (index + 1) * LINE_LENGTH),
  )
  return [`Open artifact: ${name}. ${state}`, ...lines.map((line) => `| ${line}`)]
}

function controlText({ label, name, type, value }: JsonRecord): string {
  const shown = typeof value === 'string' ? value : value === undefined ? '' : JSON.stringify(value)
  const kind = textOf(type)
  return `${textOf(label) || textOf(name) || 'Control'}${kind ? ` (${kind})` : ''} = ${shown}`
}

/** @param snapshot what the page says of itself */
export function widgetExcerpt(snapshot: unknown, text: string): string {
  const { controls, text: told } = asRecord(snapshot)
  const rows = Array.isArray(controls) ? controls.filter(isRecord).map(controlText) : []
  const heading = rows.length > 0 ? `${rows.join('; ')}. ` : ''
  return inOneLine(heading + (textOf(told) || text), MOST_EXCERPT)
}
