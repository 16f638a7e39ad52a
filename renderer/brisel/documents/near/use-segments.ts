import { useCallback, useLayoutEffect, useState, type RefObject } from 'react'
import { watchPart } from './near-parts'

/** What is drawn and laid to rest together. */
interface Group {
  readonly key: string
}

/** A stretch of a long list: one group that is drawn, or some that rest. */
export interface Segment<Of extends Group> {
  readonly key: string
  readonly isDrawn: boolean
  readonly groups: readonly Of[]
}

/** Where the window is far, about so many groups rest as one: each element that is watched costs with each key. */
const TOGETHER = 20
/** Stretches that the window came upon last. */
const MOST_OPENED = 4

type DrawGroups = (groups: readonly Group[], isDrawn: boolean, height?: number) => void

export interface Segments<Of extends Group> {
  readonly segments: readonly Segment<Of>[]
  /** How high the groups were when they were drawn last. */
  readonly heights: ReadonlyMap<string, number>
  readonly onDraw: DrawGroups
}

/** Groups are numbered as they are made: one more of them changes the stretch that it stands in alone. */
const startsStretch = ({ key }: Group): boolean => Number(/\d+$/.exec(key)?.[0]) % TOGETHER === 0

function stretchesOf<Of extends Group>(groups: readonly Of[]): readonly (readonly Of[])[] {
  const stretches: Of[][] = []
  for (const group of groups) {
    const last = stretches.at(-1)
    if (last && !startsStretch(group)) last.push(group)
    else stretches.push([group])
  }
  return stretches
}

const segmentsOf = <Of extends Group>(
  groups: readonly Of[],
  drawn: ReadonlySet<string>,
  opened: readonly string[],
): readonly Segment<Of>[] =>
  stretchesOf(groups).flatMap((stretch): readonly Segment<Of>[] => {
    const isOpen = stretch.some(({ key }) => drawn.has(key) || opened.includes(key))
    if (!isOpen) return [{ key: `from ${stretch[0]?.key}`, isDrawn: false, groups: stretch }]
    return stretch.map((group) => ({
      key: group.key,
      isDrawn: drawn.has(group.key),
      groups: [group],
    }))
  })

/** Parts a long list into what is near the window, and what rests. */
export function useSegments<Of extends Group>(groups: readonly Of[]): Segments<Of> {
  const [drawn, setDrawn] = useState<ReadonlySet<string>>(
    () => new Set(groups.slice(0, 1).map(({ key }) => key)),
  )
  const [opened, setOpened] = useState<readonly string[]>([])
  const [heights] = useState(() => new Map<string, number>())
  const onDraw = useCallback<DrawGroups>(
    ([first, ...others], isDrawn, height) => {
      if (!first) return
      const { key } = first
      if (others.length > 0) {
        setOpened((before) => [key, ...before].slice(0, MOST_OPENED))
        return
      }
      if (height !== undefined) heights.set(key, height)
      setDrawn((before) => {
        const next = new Set(before)
        if (isDrawn) next.add(key)
        else next.delete(key)
        return next
      })
    },
    [heights],
  )
  return { segments: segmentsOf(groups, drawn, opened), heights, onDraw }
}

/** Tells when the element of a segment comes near the window, or leaves it. */
export function useWatchedSegment(
  element: RefObject<Element | null>,
  { groups, isDrawn }: Segment<Group>,
  onDraw: DrawGroups,
): void {
  // The groups of a segment that stays are the same.
  const key = groups.map((group) => group.key).join()
  useLayoutEffect(() => {
    if (!element.current) return undefined
    const draw = (isNear: boolean, height?: number) => onDraw(groups, isNear, height)
    return watchPart(element.current, draw, isDrawn)
    // oxlint-disable-next-line react/exhaustive-deps
  }, [element, key, isDrawn, onDraw])
}

/** Whether a component would draw the same segment. */
export const isSameSegment = (one: Segment<Group>, other: Segment<Group>): boolean =>
  one.isDrawn === other.isDrawn &&
  one.groups.length === other.groups.length &&
  one.groups.every((group, at) => group === other.groups[at])
