import { cut } from '../../../../lib/cut'

export interface MinimapEntry {
  readonly id: string
  /** Counted from 1. */
  readonly place: number
  readonly snippet: string
  /** Within the content. */
  readonly top: number
  readonly element: Element
}

const LONGEST = 120

function cutText(text: string | null | undefined): string {
  return cut((text ?? '').replace(/\s+/g, ' ').trim(), LONGEST)
}

/** The turns of a transcript, as its elements tell them. */
export function turnMinimapEntries(box: Element): readonly MinimapEntry[] {
  const from = box.getBoundingClientRect().top - box.scrollTop
  return [...box.querySelectorAll('[data-turn-id]')].map((element, index) => ({
    id: element.getAttribute('data-turn-id') ?? '',
    place: index + 1,
    snippet: cutText((element.querySelector('.user-turn-bubble') ?? element).textContent),
    top: element.getBoundingClientRect().top - from,
    element,
  }))
}

/** More ticks than this run into one bar. */
const MOST = 60

/** In a very long conversation each tick stands for several turns. */
export function thinOut<Entry>(entries: readonly Entry[]): readonly Entry[] {
  const step = Math.ceil(entries.length / MOST)
  return step > 1 ? entries.filter((_, index) => index % step === 0) : entries
}

const ANSWERS = '.answer-turn, .code-agent-message'

/** How the last answer to a turn begins. */
export function answerPreview(turn: Element): string {
  let answer: Element | undefined
  for (let next = turn.nextElementSibling; next; next = next.nextElementSibling) {
    if (next.hasAttribute('data-turn-id')) break
    answer = next.matches(ANSWERS) ? next : ([...next.querySelectorAll(ANSWERS)].at(-1) ?? answer)
  }
  return cutText(answer?.querySelector('.markdown-content')?.textContent)
}

/** The turn that is being read: the last that begins above a third of the view. */
export const activeTurnIndex = (
  tops: readonly number[],
  scrollTop: number,
  clientHeight: number,
): number =>
  Math.max(
    0,
    tops.findLastIndex((top) => top <= scrollTop + clientHeight / 3),
  )

const PEAK = 24
const GUTTERS = 48

/** Where the map stands in the space left of the column. Null where there is not enough. */
export function minimapGeometry(
  space: number,
): { readonly inset: number; readonly peak: number } | null {
  const inset = Math.min(14, space - GUTTERS)
  return inset < 6 ? null : { inset, peak: PEAK }
}
