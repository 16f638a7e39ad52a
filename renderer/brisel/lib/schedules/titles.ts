import type { ScheduleRecord } from './schedule'

const TITLE_LENGTH = 80

/** What a schedule without a name is called. Counts letters, of which some are two characters long. */
export const titleFrom = (prompt: string): string =>
  Array.from(prompt.trim()).slice(0, TITLE_LENGTH).join('')

/** The name to be read: one that is the beginning of a longer prompt says that it goes on. */
export function shownTitle({ title = '', prompt = '' }: Pick<ScheduleRecord, 'title' | 'prompt'>) {
  const name = title.trim()
  const isCut = name !== '' && name === titleFrom(prompt).trim() && name !== prompt.trim()
  return isCut ? `${name}…` : title
}
