import { useEffect, useReducer, useState } from 'react'
import { whenIdle } from '../../../../lib/page/idle-steps'
import { colourCode, isKnownLanguage } from './highlight-code'

const LINES_A_STEP = 40
/** What a code gained while its answer is written is coloured with it: one drawing, not two. */
const FEW_LETTERS = 2000
/** A construct that goes on is coloured again once it grew by so much, not with every line. */
const GROWTH = 1.3
const GROWTH_AT_ONCE = 2
/** More than that in one construct (a script within a page, mostly) is coloured as it stands. */
const LONGEST_CONSTRUCT = 40_000

export interface Colouring {
  /** Stretches of markup, each of which stays as it is. */
  readonly settled: readonly string[]
  /** The construct at the end that still goes on. */
  readonly open: string
  /** Where the text starts that has no colours yet. */
  readonly end: number
}

const NOTHING: Colouring = { settled: [], open: '', end: 0 }

/** What was coloured lately, so that a block that comes back has its colours at once. */
const known = new Map<string, Colouring>()
const MOST_KNOWN = 300

function remember(key: string, colouring: Colouring): void {
  known.delete(key)
  known.set(key, colouring)
  if (known.size > MOST_KNOWN) known.delete(known.keys().next().value ?? '')
}

class CodePainter {
  colouring: Colouring = NOTHING
  private settledEnd = 0
  private text = ''
  private isComplete = false

  constructor(
    private readonly language: string,
    private readonly isLive: boolean,
  ) {}

  private get key(): string {
    return `${this.language}\n${this.text}`
  }

  /** Takes the text as it is now. What it began with keeps its colours. */
  read(text: string, isComplete: boolean): void {
    const { end } = this.colouring
    // A line that was taken for whole and then went on needs its colours anew, too.
    const isWithinLine = end > 0 && end < text.length && text[end - 1] !== '\n'
    if (isWithinLine || !text.startsWith(this.text.slice(0, end))) {
      this.colouring = NOTHING
      this.settledEnd = 0
    }
    this.text = text
    this.isComplete = isComplete
    if (this.isDone()) return
    const before = isComplete ? known.get(this.key) : undefined
    if (before) {
      this.colouring = before
      this.settledEnd = text.length
      return
    }
    const isGrowing = !isComplete || this.colouring.end > 0
    if ((isGrowing || this.isLive) && text.length - this.settledEnd < FEW_LETTERS) this.step()
  }

  isDone(): boolean {
    if (!isKnownLanguage(this.language)) return true
    return this.isComplete ? this.settledEnd === this.text.length : this.nextEnd() === null
  }

  /** Only whole lines are coloured while more may come. Null where there are none. */
  private nextEnd(): number | null {
    const { text, settledEnd, isComplete } = this
    const openLength = this.colouring.end - settledEnd
    let at = settledEnd + Math.ceil(openLength * (isComplete ? GROWTH_AT_ONCE : GROWTH))
    let end: number | null = null
    for (let line = 0; line < LINES_A_STEP; line += 1) {
      const next = text.indexOf('\n', at) + 1
      if (next === 0) return isComplete ? text.length : end
      at = next
      end = next
    }
    return end
  }

  /** Colours the next lines. Answers whether more are left. */
  step(): boolean {
    const end = this.nextEnd()
    if (end === null) return false
    const { html, isWhole } = colourCode(this.language, this.text.slice(this.settledEnd, end))
    const isLast = this.isComplete && end === this.text.length
    const { settled } = this.colouring
    if (isWhole || isLast || end - this.settledEnd > LONGEST_CONSTRUCT) {
      this.colouring = { settled: [...settled, html], open: '', end }
      this.settledEnd = end
    } else {
      this.colouring = { settled, open: html, end }
    }
    if (isLast) remember(this.key, this.colouring)
    return !this.isDone()
  }
}

/**
 * The colours of a code, which grow with it and may come a moment later.
 * @param isLive its answer was being written when it appeared: a fast one brings short codes whole
 */
export function useColouring(
  language: string,
  text: string,
  isComplete: boolean,
  isLive: boolean,
): Colouring {
  const [painter] = useState(() => new CodePainter(language, isLive))
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  painter.read(text, isComplete)
  useEffect(() => {
    if (painter.isDone()) return undefined
    return whenIdle(() => {
      const hasMore = painter.step()
      redraw()
      return hasMore
    })
  }, [painter, text, isComplete])
  return painter.colouring
}
