import { isTableLine, plain, tableRows } from './plain-text'
import { slideOfPoints } from './plain-slides'
import type { Slide } from './slide'

/** Each slide begins with its title, as Markdown has it or as it is read from a file. */
export function slidesOf(text: string): readonly Slide[] {
  const parts = text.split(/^(?:#{1,3}[ \t]+|\[Slide \d+\][ \t]*\n)/m)
  const slides = parts.flatMap((part) => {
    const all = part.split('\n').filter((line) => !/^\s*(?:-{3,})?\s*$/.test(line))
    const [title = '', ...points] = all.filter((line) => !isTableLine(line)).map(pointOf)
    const rows = tableRows(all.filter(isTableLine)).map((row) => row.map(plain))
    return all.length > 0 ? [{ title: title.trim(), points, rows }] : []
  })
  const shown = slides.length > 0 ? slides : [{ title: 'Untitled', points: [], rows: [] }]
  return shown.map(slideOfPoints)
}

const POINT = /^(\s*)(?:[-*+]|\d+[.)])\s+/

/** A point within a point keeps a tab for each step that it stands deeper. */
function pointOf(line: string): string {
  const [mark = '', indent = ''] = POINT.exec(line) ?? []
  const text = plain(line.slice(mark.length).trim())
  return indent.length >= 2 ? `\t${text}` : text
}
