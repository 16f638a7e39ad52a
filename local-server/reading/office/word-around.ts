import { beside } from '../document-text'
import type { Part } from '../document-text'
import { drawnOn, linesIn } from './drawn-text'
import { linksOf } from './links'
import { decodeEntities, elements, tagsIn } from '../xml'

const LONGEST_PLACE = 60

/** What refers to a note or a comment, and of which kind that is. */
const MARKS: ReadonlyMap<string, string> = new Map([
  ['footnoteReference', 'footnotes'],
  ['endnoteReference', 'endnotes'],
  ['commentReference', 'comments'],
])

/** The last words before each note and comment: the text itself has no mark there. */
function placesIn(xml: string): ReadonlyMap<string, string> {
  const places = new Map<string, string>()
  let before = ''
  for (const { name, kind, attribute, text } of tagsIn(xml)) {
    const notes = MARKS.get(name)
    if (notes) places.set(`${notes} ${attribute('w:id')}`, before.trim())
    if (name === 'p' && kind === 'start') before = ''
    if (name === 't') before = (before + decodeEntities(text)).slice(-LONGEST_PLACE)
  }
  return places
}

const NOTES: ReadonlyMap<string, readonly [element: string, title: string]> = new Map([
  ['footnotes', ['footnote', 'Footnote']],
  ['endnotes', ['endnote', 'Endnote']],
  ['comments', ['comment', 'Comment']],
])

/** What stands around the pages of a text document: its edges, notes, comments and charts. */
export function wordAround(part: Part, path: string): string {
  const places = placesIn(part(path))
  const found = linksOf(part, path).flatMap(({ kind, target }): readonly string[] => {
    if (kind === 'header' || kind === 'footer') {
      return beside(kind === 'header' ? 'Header' : 'Footer', linesIn(part(target)))
    }
    const [name, title] = NOTES.get(kind) ?? []
    if (name === undefined) return []
    return elements(part(target), name).flatMap(({ attribute, content }) => {
      const place = places.get(`${kind} ${attribute('w:id')}`)
      const author = attribute('w:author')
      const at = place ? ` at “${place}”` : ''
      return beside(`${title}${at}${author && `, by ${author}`}`, linesIn(content))
    })
  })
  // The first page and all others often have the same header.
  return [...new Set(found), ...drawnOn(part, path, '')].join('\n')
}
