import { type RefObject, useLayoutEffect, useState } from 'react'
import type { PageMemory } from '../../state/artifacts/page-memory'

/**
 * Keeps what a page in a frame remembers. Answers with the name that the frame must have from its start:
 * in it the page finds what it holds.
 */
export function usePageMemory(
  frame: RefObject<HTMLIFrameElement | null>,
  memory: PageMemory | null | undefined,
  isOnlyShown = false,
): string | undefined {
  const [name] = useState(() => memory?.frameName())
  useLayoutEffect(
    () => (frame.current ? memory?.follow(frame.current, isOnlyShown) : undefined),
    [frame, memory, isOnlyShown],
  )
  return name
}
