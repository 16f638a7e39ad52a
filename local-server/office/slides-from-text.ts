import { isTableLine, plain, tableRows } from './plain-text'
import { slideOfPoints } from './plain-slides'
import { settledMarkdown } from '../../shared/markdown/settled'
import type { Slide } from './slide'
import { withoutMarkup } from './without-markup'

const TITLES = /^(?:#{1,2}[ \t]+|\[Slide \d+\][ \t]*\n)/m
/** Some begin each slide with a smaller heading. */
const ANY_TITLES = /^(?:#{1,3}[ \t]+|\[Slide \d+\][ \t]*\n)/m
/** What programs for slides in Markdown are told. */
const SETTINGS = /^\s*---\n(?:[\w-]+:.*\n)+---\n/
/** "Slide 3: Costs" is how models count them. */
const NUMBERED =
  /^(?:slide|folie|diapositiv[ae]|slajd|スライド|슬라이드|幻灯片)\s*\d+\s*[:：.–—-]\s*(?=\S)/iu
const NO_WORDS = /^\s*(?:(?:-{3,}|(?:\*\s?){3,}|`{3,}.*|~{3,}.*|!\[[^[\]]*\]\([^()]*\))\s*)?$/

/** Of the first slide, where lines part the slides. */
const SUBTITLE = /^(\s*#[ \t]+\S.*\n\s*)##[ \t]+(?=\S.*\n\s*-{3,}[ \t]*(?:\n|$))/

/** Each slide begins with its title, as Markdown has it or as it is read from a file. */
export function slidesOf(text: string): readonly Slide[] {
  const written = withoutMarkup(settledMarkdown(text.replace(SETTINGS, ''))).replace(SUBTITLE, '$1')
  const isUsual = written.split(TITLES).length > 2
  const slides = written.split(isUsual ? TITLES : ANY_TITLES).flatMap((part) => {
    const all = part.split('\n').filter((line) => !NO_WORDS.test(line))
    const [title = '', ...points] = pointsOf(all.filter((line) => !isTableLine(line)))
    const rows = tableRows(all.filter(isTableLine)).map((row) => row.map(plain))
    const shown = title.trim().replace(NUMBERED, '')
    return all.length > 0 ? [{ title: shown, points, rows }] : []
  })
  const shown = slides.length > 0 ? slides : [{ title: 'Untitled', points: [], rows: [] }]
  return shown.map(slideOfPoints)
}

const HEADING = /^#+[ \t]+/
const QUOTED = /^(\s*)(?:>\s?)+/
const POINT = /^(\s*)(?:[-*+]|(\d+)[.)])\s+/

/** A point within a point, or below a smaller heading, begins with a tab. */
function pointsOf(lines: readonly string[]): readonly string[] {
  let isBelow = false
  return lines.map((written) => {
    const line = written.replace(QUOTED, '$1')
    const isHeading = HEADING.test(line)
    isBelow ||= isHeading
    const [mark = '', indent = '', number] = POINT.exec(line) ?? []
    const words = plain(line.slice(mark.length).replace(HEADING, '').replace(/\\$/, '')).trim()
    const text = number === undefined ? words : `${number}. ${words}`
    return indent.length >= 2 || (isBelow && !isHeading) ? `\t${text}` : text
  })
}
