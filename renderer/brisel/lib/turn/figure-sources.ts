/**
 * Where the figures of an answer come from: the server names for each figure the step that found
 * it, so that a person can tell a number that came from data from one that the model made up.
 */
import { asList, asText, isRecord, isText, textOrNull } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { parseWebUrl } from '../web-url'
import { nearestCleanMatch, occurrenceFinder, placeFigureExactly } from './figure-places'
import type { Span } from './figure-places'
import type {
  BodyTextMap,
  Figure,
  FigureSourceStep,
  FigureSourceTable,
  TextRange,
  TurnStep,
} from './types'

export { nearestCleanMatch, placeFigureExactly } from './figure-places'

/**
 * An unknown kind falls back to 'step', while an unknown origin drops the whole figure.
 */
const KINDS = ['query', 'file', 'web', 'step'] as const
const ORIGINS = ['step', 'question', 'none', 'earlier_answer'] as const

const isWhole = (value: unknown): value is number => Number.isInteger(value)
/** Reads what the server sent. Anything in it that could lead outside the project is left out. */
export function parseFigureSources(payload: unknown): FigureSourceTable | null {
  if (!isRecord(payload) || !Array.isArray(payload.figures)) return null
  // Steps are read before figures, because readFigure keeps a source only if its step is in this
  // map. The first entry with an id wins, and the map keeps the order of arrival.
  const steps = new Map<string, FigureSourceStep>()
  for (const entry of asList(payload.steps)) {
    const step = readStep(entry)
    if (step && !steps.has(step.tool_use_id)) steps.set(step.tool_use_id, step)
  }
  return {
    project_id: textOrNull(payload.project_id),
    steps: [...steps.values()],
    figures: payload.figures.flatMap((entry) => readFigure(entry, steps) ?? []),
  }
}

/**
 * Only a missing id loses the step. Any other bad field becomes null, empty or the default kind,
 * so that the figures which point to the step still have a source.
 */
function readStep(entry: unknown): FigureSourceStep | null {
  if (!isRecord(entry) || !isText(entry.tool_use_id)) return null
  return {
    tool_use_id: entry.tool_use_id,
    kind: KINDS.find((kind) => kind === entry.kind) ?? 'step',
    label: asText(entry.label),
    path: isSafePath(entry.path) ? entry.path : null,
    attachment_id: isSafeName(entry.attachment_id) ? entry.attachment_id : null,
    url: isSafeUrl(entry.url) ? entry.url : null,
    queries: asList(entry.queries).filter(isText),
    requests: asList(entry.requests).filter(isText),
  }
}

/**
 * A bad text, position or origin drops the figure. A bad source drops only itself, and a bad page
 * only becomes null.
 */
function readFigure(entry: unknown, steps: ReadonlyMap<string, unknown>): Figure | null {
  if (!isRecord(entry)) return null
  const { start, end, text } = entry
  const origin = ORIGINS.find((known) => known === entry.origin)
  if (!isText(text) || !isWhole(start) || !isWhole(end) || !origin) return null
  const sources = asList(entry.sources).flatMap((source) => {
    if (!isRecord(source) || !isText(source.tool_use_id)) return []
    if (!steps.has(source.tool_use_id)) return []
    return [{ tool_use_id: source.tool_use_id, page: isWhole(source.page) ? source.page : null }]
  })
  return { start, end, text, origin, sources }
}

/**
 * Accepts relative paths with forward slashes. '/etc' and 'C:x' fail on how they start, and
 * 'a/../b' on its middle part; a name such as 'a..b' passes, since only a whole part of '..'
 * counts.
 */
const isSafePath = (value: unknown): value is string =>
  isText(value) &&
  !/[\0\\]/.test(value) &&
  !/^(?:\/|[A-Za-z]:)/.test(value) &&
  !value.split('/').includes('..')

const isSafeName = (value: unknown): value is string =>
  isText(value) && !/[/\\\0]/.test(value) && value !== '.' && value !== '..'

function isSafeUrl(value: unknown): value is string {
  const url = parseWebUrl(value)
  return url !== null && url.username === '' && url.password === ''
}

/**
 * The table for an answer that is only a part of what the agent wrote. Null where the map does not
 * fit the texts: marks in wrong places would be worse than none.
 */
export function answerFromRanges(
  table: FigureSourceTable | null,
  written: string | null,
  answer: string,
  map: BodyTextMap,
): FigureSourceTable | null {
  // Positions count string units of the written text, so a map made for another length cannot be
  // applied to it.
  if (!table || typeof written !== 'string' || map.sourceLength !== written.length) return null
  // The ranges joined in their order must give the answer exactly. One changed character is enough
  // for null.
  if (map.ranges.map(([start, end]) => written.slice(start, end)).join('') !== answer) return null
  const [only] = map.ranges
  // One range over the whole text moves nothing, so the same table object comes back and a
  // comparison by reference sees no change.
  if (map.ranges.length === 1 && only?.[0] === 0 && only[1] === written.length) return table

  // Counts the characters that earlier ranges put into the answer. Start minus this is how far a
  // range shifts to the left: after [14, 17] it is 3, so a range from 21 shifts by 18.
  let kept = 0
  const moved = map.ranges.map(([start, end]: TextRange) => {
    const dropped = start - kept
    kept += end - start
    return { start, end, dropped }
  })
  const figures = table.figures.flatMap((figure) => {
    // A figure has to lie within a single range. One that is cut by an edge, or reaches over two
    // ranges, is left out.
    const range = moved.find(({ start, end }) => figure.start >= start && figure.end <= end)
    if (!range) return []
    const { dropped } = range
    return [{ ...figure, start: figure.start - dropped, end: figure.end - dropped }]
  })
  return { ...table, figures }
}

type Shown = Pick<Figure, 'origin'> & { readonly sources: readonly unknown[] }

/**
 * A figure of origin 'step' needs at least one source, or there would be nothing to name. One of
 * origin 'question' is not shown, whatever its sources.
 */
const isShown = ({ origin, sources }: Shown): boolean =>
  origin === 'none' || origin === 'earlier_answer' || (origin === 'step' && sources.length > 0)

export const hasDisplayableFigure = (figures: readonly Shown[]): boolean => figures.some(isShown)

/** Where the figure at `index` of the list stands in the answer. */
export interface FigurePlacement extends Span {
  /**
   * Counts in the list that was passed in, including figures that got no place, so it is not the
   * position in the result.
   */
  readonly index: number
}

type Locatable = Shown & Pick<Figure, 'start' | 'end' | 'text'>

/** Finds the place of each figure in the answer, never two in one place and never in a skipped one. */
export function locateFigureSources(
  answer: string,
  figures: readonly Locatable[],
  {
    original = answer,
    skipped = [],
  }: { readonly original?: string; readonly skipped?: readonly Span[] } = {},
): readonly FigurePlacement[] {
  // Holds one byte for each string unit of the answer, 1 where a mark may no longer go. Skipped
  // spans are filled in first, so they block both passes below.
  const taken = new Uint8Array(answer.length)
  for (const { start, end } of skipped) taken.fill(1, start, end)
  const isFree = (start: number, end: number): boolean => !taken.subarray(start, end).includes(1)

  const placed: FigurePlacement[] = []
  // Each placement has to go through here: a span that was recorded without being marked as taken
  // could be given out twice.
  const place = (index: number, { start, end }: Span): void => {
    placed.push({ index, start, end })
    taken.fill(1, start, end)
  }

  // Both finders remember their results across the loop, so a text that several figures share is
  // searched for once in each string.
  const findInOriginal = occurrenceFinder(original)
  const findInAnswer = original === answer ? findInOriginal : occurrenceFinder(answer)
  const lost: { readonly index: number; readonly figure: Locatable }[] = []
  for (const [index, figure] of figures.entries()) {
    // Leaving a figure out here does not upset the others, because the order among equals is
    // counted in the texts and not in this list.
    if (!isShown(figure)) continue
    const span = placeFigureExactly(original, answer, figure, findInOriginal, findInAnswer)
    // Only a figure without an exact place is looked for again. One whose exact place is taken or
    // skipped gets no mark, since another spot would be known to be the wrong one.
    if (!span) lost.push({ index, figure })
    else if (isFree(span.start, span.end)) place(index, span)
  }
  // Comes after all the exact ones, so that a guess cannot take a place that is certain. Going by
  // recorded position lets equal figures pick in text order: for 12 recorded at 11 and at 0, the
  // one at 0 chooses first.
  for (const { index, figure } of lost.toSorted((a, b) => a.figure.start - b.figure.start)) {
    const span = nearestCleanMatch(answer, figure, isFree)
    if (span) place(index, span)
  }
  return placed.toSorted((a, b) => a.start - b.start)
}

export interface FigureSource extends FigureSourceStep {
  readonly page: number | null
  /** The step of the turn that can be opened, if it is there. */
  readonly stepId: string | null
  readonly project_id: string | null
}
export interface SourcedFigure extends Omit<Figure, 'sources'> {
  readonly sources: readonly FigureSource[]
}

/** Joins each figure with what is known of the steps that it came from. */
export function figureSourcesForSteps(
  table: FigureSourceTable | null | undefined,
  steps: readonly TurnStep[],
): readonly SourcedFigure[] | null {
  if (!table) return null
  const known = new Map(table.steps.map((step) => [step.tool_use_id, step]))
  // Maps a tool use to the step of the turn that shows it. Other steps with the same id are passed
  // over, and among several that fit the first one wins.
  const stepIds = new Map<string, string>()
  for (const { id, _toolUseId: toolUseId, _isScratchpad, _isToolCall } of steps) {
    if (toolUseId && (_isScratchpad || _isToolCall) && !stepIds.has(toolUseId)) {
      stepIds.set(toolUseId, id)
    }
  }
  return table.figures.map((figure) => ({
    ...figure,
    sources: figure.sources.flatMap(({ tool_use_id: toolUseId, page }) => {
      const step = known.get(toolUseId)
      // A source without a step in the table is dropped, while one without a step in the turn
      // stays with a null stepId: it can be named but not opened.
      if (!step) return []
      const stepId = stepIds.get(toolUseId) ?? null
      return [{ ...step, page, stepId, project_id: table.project_id }]
    }),
  }))
}

/** The sentence that says where a figure came from. */
export function figureSourceLabel({
  origin,
  sources,
}: Pick<SourcedFigure, 'origin' | 'sources'>): string {
  const t = sharedTranslator('projects')
  if (origin === 'none') return t('messages.figureSources.noSource')
  if (origin === 'earlier_answer') return t('messages.figureSources.repeated')
  // Only the first source is named and the rest are counted, so three sources read as the first
  // "and 2 more". Without a source the sentence is empty.
  const [first, ...others] = sources
  if (!first) return ''
  const source = sourceLabel(first)
  return others.length === 0
    ? source
    : t('messages.figureSources.andMore', { source, count: others.length })
}

function sourceLabel({ kind, label, page }: FigureSource): string {
  const t = sharedTranslator('projects')
  // There is no default case: under strict null checks, a new kind without a case of its own fails
  // to compile. An empty label counts as none and picks the wording without a name.
  switch (kind) {
    case 'file': {
      const name = label || t('messages.figureSources.aFile')
      return page === null
        ? t('messages.figureSources.from', { name })
        : t('messages.figureSources.fromPage', { name, page })
    }
    case 'query':
      return label
        ? t('messages.figureSources.fromQueryLabel', { label })
        : t('messages.figureSources.fromQuery')
    case 'web':
      return label
        ? t('messages.figureSources.fromWebLabel', { label })
        : t('messages.figureSources.fromWeb')
    case 'step':
      return label
        ? t('messages.figureSources.fromStepLabel', { label })
        : t('messages.figureSources.fromStep')
  }
}
