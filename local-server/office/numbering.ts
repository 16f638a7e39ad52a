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

const levels = (all: readonly Level[]) =>
  all
    .map(
      ({ format, text }, at) =>
        `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${420 * (at + 1)}" w:hanging="300"/></w:pPr></w:lvl>`,
    )
    .join('')

/**
 * Points are number 1. The numbered lists follow, and each begins anew.
 * @param starts the first number of each
 */
export function numberingXml(starts: readonly number[]): string {
  const restarts = (start: number) =>
    STEPS.map(
      (_, at) =>
        `<w:lvlOverride w:ilvl="${at}"><w:startOverride w:val="${at === 0 ? start : 1}"/></w:lvlOverride>`,
    ).join('')
  const numbered = starts.map(
    (start, at) =>
      `<w:num w:numId="${at + 2}"><w:abstractNumId w:val="1"/>${restarts(start)}</w:num>`,
  )
  return `${HEAD}<w:numbering ${WORD}><w:abstractNum w:abstractNumId="0"><w:multiLevelType w:val="hybridMultilevel"/>${levels(POINTS)}</w:abstractNum><w:abstractNum w:abstractNumId="1"><w:multiLevelType w:val="hybridMultilevel"/>${levels(STEPS)}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num>${numbered.join('')}</w:numbering>`
}
