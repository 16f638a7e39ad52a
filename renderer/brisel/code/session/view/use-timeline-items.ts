import { useMemo, useState } from 'react'
import type { CodingEvent } from '../../../api/coding/records/events'
import { EMPTY_TIMELINE, foldTimeline, type TimelineItem } from '../timeline/fold'

/** Remembers the last timeline, so that only what is new has to be folded. */
function createFold() {
  let timeline = EMPTY_TIMELINE
  return (sessionId: string, events: readonly CodingEvent[]) => {
    timeline = foldTimeline(timeline, sessionId, events)
    return timeline.items
  }
}

export function useTimelineItems(
  events: readonly CodingEvent[],
  sessionId: string,
): readonly TimelineItem[] {
  const [fold] = useState(createFold)
  return useMemo(() => fold(sessionId, events), [fold, sessionId, events])
}
