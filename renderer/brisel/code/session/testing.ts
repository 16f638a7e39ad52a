import type { CodingEvent } from '../../api/coding/records/events'

/** An event of a task, for tests. */
export const event = (
  seq: number,
  type: CodingEvent['type'],
  rest: Partial<CodingEvent> = {},
): CodingEvent => ({
  schema_version: 1,
  seq,
  type,
  timestamp: new Date(seq * 1000).toISOString(),
  title: '',
  text: '',
  data: {},
  ...rest,
})
