import { HEAD } from './parts'
import { WORD } from './paragraph'

interface Level {
  readonly format: string
  readonly text: string
}

const POINTS: readonly Level[] = ['–', '•', '–', '•'].map((text) => ({ format: 'bullet', text }))
const STEPS: readonly Level[] = ['decimal', 'lowerLetter', 'lowerRoman', 'decimal'].map(
  (format, at) => ({ format, text: `%${at + 1}.` }),
)

const levels = (all: readonly Level[], start: number) =>
  all
    .map(
      ({ format, text }, at) =>
        `<w:lvl w:ilvl="${at}"><w:start w:val="${at === 0 ? start : 1}"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${420 * (at + 1)}" w:hanging="300"/></w:pPr></w:lvl>`,
    )
    .join('')

const kindXml = (id: number, all: readonly Level[], start = 1) =>
  `<w:abstractNum w:abstractNumId="${id}"><w:multiLevelType w:val="hybridMultilevel"/>${levels(all, start)}</w:abstractNum>`

/** Kinds of lists that begin later follow the two usual ones. */
const FIRST_LATER = 2

/**
 * Points are number 1. The numbered lists follow, and each begins anew.
 * @param starts the first number of each
 */
export function numberingXml(starts: readonly number[]): string {
  // Not every program heeds a list that begins otherwise than its kind.
  const later = [...new Set(starts.filter((start) => start !== 1))]
  const kinds = later.map((start, at) => kindXml(FIRST_LATER + at, STEPS, start))
  const restarts = (start: number) =>
    STEPS.map(
      (_, at) =>
        `<w:lvlOverride w:ilvl="${at}"><w:startOverride w:val="${at === 0 ? start : 1}"/></w:lvlOverride>`,
    ).join('')
  const numbered = starts.map((start, at) => {
    const kind = start === 1 ? 1 : FIRST_LATER + later.indexOf(start)
    return `<w:num w:numId="${at + 2}"><w:abstractNumId w:val="${kind}"/>${restarts(start)}</w:num>`
  })
  return `${HEAD}<w:numbering ${WORD}>${kindXml(0, POINTS)}${kindXml(1, STEPS)}${kinds.join('')}<w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>${numbered.join('')}</w:numbering>`
}
