import { pageText } from './page-text'

/** A letter as each way of saving it tells of it. */
export interface Letter {
  readonly from: string
  readonly to: string
  readonly cc: string
  readonly date: string
  readonly subject: string
  readonly text: string
  readonly html: string
}

export const mailbox = (name = '', address = ''): string =>
  name && address && name !== address ? `${name} <${address}>` : address || name

/** @param files what came with it says */
export function letterText(letter: Letter, files: string): string {
  const head = [
    ['From', letter.from],
    ['To', letter.to],
    ['Cc', letter.cc],
    ['Date', letter.date],
    ['Subject', letter.subject],
  ]
    .filter(([, value]) => value !== '')
    .map(([label, value]) => `${label}: ${value}`)
  return [head.join('\n'), wordsOf(letter), files].filter(Boolean).join('\n\n')
}

/** Many letters say in their plain text only that they are a page. */
function wordsOf({ text, html }: Letter): string {
  const plain = text.trim()
  const page = html === '' ? '' : pageText(html)
  return plain.length * 2 > page.length ? plain : page
}
