const INVISIBLE = [
  '\\p{Cc}\\u00AD\\u034F\\u061C\\u115F\\u1160\\u17B4\\u17B5\\u180B-\\u180F\\u200B-\\u200F',
  '\\u2028-\\u202E\\u2060-\\u206F\\u3164\\uFEFF\\uFFA0\\uFFF0-\\uFFFB',
  '\\u{1BCA0}-\\u{1BCA3}\\u{1D173}-\\u{1D17A}\\u{E0000}-\\u{E0FFF}',
].join('')
const HIDDEN = new RegExp(`\\r\\n|[${INVISIBLE}]`, 'gu')

const codeOf = (hidden: string) =>
  `⟦U+${hidden.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}⟧`

/** Shows what a text holds that cannot be seen. A line break that is typed can send a form. */
export const visibleControlCharacters = (text: string): string =>
  text.replace(HIDDEN, (hidden) => {
    if (hidden === '\t') return '⇥\t'
    if (['\r\n', '\r', '\n'].includes(hidden)) return '⏎\n'
    return codeOf(hidden)
  })

export const hasInvisibleCharacters = (text: string): boolean =>
  visibleControlCharacters(text) !== text

const FLAG_OR_MISLEADING =
  /\u{1F3F4}[\u{E0030}-\u{E007A}]{3,6}\u{E007F}|[\u202A-\u202E\u2066-\u2069\u{E0000}-\u{E007F}]/gu

/**
 * Shows what makes a text read otherwise than programs and models take it: marks that turn words round, and
 * letters that only they see. The other invisible ones belong to languages and emoji, such as some flags.
 */
export const visibleText = (text: string): string =>
  text.replace(FLAG_OR_MISLEADING, (found) =>
    found.startsWith('\u{1F3F4}') ? found : codeOf(found),
  )

/** Beside them, blanks that are none to a shell. */
const HIDDEN_IN_COMMAND = new RegExp(`(?![\\n\\t])[${INVISIBLE}\\u2800]|[^\\S\\n\\t ]`, 'gu')

/** Shows a command as it will run: nothing turns its words round, and no empty lines push them out of sight. */
export const visibleCommand = (command: string): string =>
  command
    .replaceAll('\r\n', '\n')
    .replace(HIDDEN_IN_COMMAND, codeOf)
    .replace(/\n(?:[\t ]*\n){3,}/g, (gap) => `\n⏎ × ${gap.split('\n').length - 2}\n`)
