import { useEffect, useMemo, useState, type FocusEvent, type KeyboardEvent } from 'react'

const RELEASE = 'vekko-figure-stop-release'

/** All figures of the table that holds an element, in reading order. */
export const tableFigures = (element: Element | null): readonly HTMLElement[] => [
  ...(element?.closest('table')?.querySelectorAll<HTMLElement>('.vekko-figure') ?? []),
]

const STEPS: Readonly<Record<string, number>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
}

function target(key: string, at: number, figures: readonly HTMLElement[]): HTMLElement | undefined {
  if (key === 'Home') return figures[0]
  if (key === 'End') return figures.at(-1)
  const step = STEPS[key]
  return step === undefined ? undefined : figures[at + step]
}

/** Outside a table a figure is a tab stop of its own; within, one stands for all. */
type Role = 'none' | 'stop' | 'rest'

interface Place {
  readonly role: Role
  readonly hintsArrowKeys: boolean
}

function placeInTable(button: HTMLElement | null): Place {
  const figures = tableFigures(button)
  if (figures.length === 0) return { role: 'none', hintsArrowKeys: false }
  const isFirst = figures[0] === button
  return { role: isFirst ? 'stop' : 'rest', hintsArrowKeys: isFirst && figures.length > 1 }
}

/**
 * Makes all figures of a table one tab stop, with the arrow keys between them.
 * @param button null until it is on the page
 */
export function useFigureRovingFocus(button: HTMLElement | null) {
  const place = useMemo(() => placeInTable(button), [button])
  const [moved, setRole] = useState<Role | null>(null)
  const role = moved ?? place.role

  useEffect(() => {
    const rest = (): void => setRole('rest')
    button?.addEventListener(RELEASE, rest)
    return () => button?.removeEventListener(RELEASE, rest)
  }, [button])

  const onFocus = ({ currentTarget }: FocusEvent<HTMLElement>): void => {
    if (role !== 'rest') return
    for (const figure of tableFigures(currentTarget)) {
      if (figure !== currentTarget) figure.dispatchEvent(new Event(RELEASE))
    }
    setRole('stop')
  }
  const onKeyDown = (event: KeyboardEvent<HTMLElement>): void => {
    if (role === 'none' || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    const figures = tableFigures(event.currentTarget)
    const next = target(event.key, figures.indexOf(event.currentTarget), figures)
    if (!next || next === event.currentTarget) return
    event.preventDefault()
    next.focus()
  }
  const tabIndex = { none: undefined, stop: 0, rest: -1 }[role]
  return { tabIndex, hintsArrowKeys: place.hintsArrowKeys, onFocus, onKeyDown }
}
