import type { ScheduleRecord } from './schedule'

const TITLE_LENGTH = 80

/** What a schedule without a name is called. Counts letters, of which some are two characters long. */
export const titleFrom = (prompt: string): string =>
  Array.from(prompt.trim()).slice(0, TITLE_LENGTH).join('')

/** The name to be read: one that is the beginning of a longer prompt ends with a word, and says that it goes on. */
export function shownTitle({ title = '', prompt = '' }: Pick<ScheduleRecord, 'title' | 'prompt'>) {
  const name = title.trim()
  const rest = prompt.trim().slice(name.length)
  if (name === '' || rest === '' || name !== titleFrom(prompt).trim()) return title
  // Languages without blanks are cut anywhere.
  return `${/^\S/.test(rest) ? name.replace(/(?<=.{40})\s+\S*$/, '') : name}…`
}
