import { beside } from '../document-text'
import type { DocumentText, Part } from '../document-text'
import { drawnOn, linesIn } from './drawn-text'
import { linksOf } from './links'
import { readMarkedText } from './marked-text'
import { elements } from '../xml'

/** The slides in the order in which they are shown, with their notes, charts and diagrams. */
export function slidesText(part: Part, main: string): DocumentText {
  const links = new Map(linksOf(part, main).map(({ id, target }) => [id, target]))
  const paths = elements(part(main), 'sldId').map(
    ({ attribute }) => links.get(attribute('r:id')) ?? '',
  )
  const text = paths.map((path, at) => `[Slide ${at + 1}]\n${slideText(part(path))}`).join('\n\n')
  const around = paths.flatMap((path, at) => aroundSlide(part, path, at + 1))
  return { text, around: around.join('\n'), isCut: false }
}

const slideText = (xml: string) =>
  readMarkedText(xml, {
    linkOf: () => '',
    written({ runs, level }) {
      const text = runs.map((run) => run.text).join('')
      return { text: level > 0 ? `${'  '.repeat(level)}- ${text}` : text }
    },
  })
    .map(({ text }) => text.trimEnd())
    .join('\n')

function aroundSlide(part: Part, path: string, number: number): readonly string[] {
  const place = ` on slide ${number}`
  const isHidden = /<(?:\w+:)?sld [^<>]*show="(?:0|false)"/.test(part(path))
  const notes = linksOf(part, path).flatMap(({ kind, target }) => {
    if (kind === 'notesSlide') return beside(`Notes${place}`, notesIn(part(target)))
    return kind === 'comments' ? beside(`Comments${place}`, commentsIn(part(target))) : []
  })
  return [
    ...(isHidden ? [`[Slide ${number} is hidden]`] : []),
    ...drawnOn(part, path, place),
    ...notes,
  ]
}

/** Without the number of the slide and what else is the same on all. */
const notesIn = (xml: string) =>
  elements(xml, 'sp')
    .filter(({ content }) => !/<p:ph [^<>]*type="(?:sldNum|dt|hdr|ftr|sldImg)"/.test(content))
    .map(({ content }) => linesIn(content))
    .filter((text) => text !== '')
    .join('\n')

/** Older files have plain texts, newer ones paragraphs. */
const commentsIn = (xml: string) =>
  [linesIn(xml), ...elements(xml, 'text').map(({ content }) => content)]
    .filter((text) => text !== '')
    .join('\n')
