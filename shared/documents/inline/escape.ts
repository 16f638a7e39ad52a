const escapeMarks = (text: string): string =>
  text
    .replaceAll('\\', '\\\\')
    .replaceAll(/[*`]/g, '\\$&')
    .replaceAll('{{', '\\{{')
    .replaceAll(/(?<![A-Za-z0-9])_|_(?![A-Za-z0-9])/g, '\\_')

/** Writes text so that none of it reads as markup. */
export function escapeInlineText(text: string): string {
  const escaped = escapeMarks(text).replaceAll('~~', '\\~\\~')
  return escaped.includes('](') ? escaped.replaceAll('[', '\\[') : escaped
}

/** The same beside links and struck text, whose marks could take in a bracket or a lone tilde. */
export const escapeBesideMarks = (text: string): string =>
  escapeMarks(text).replaceAll(/[[\]~]/g, '\\$&')

const escapeByte = (character: string): string =>
  `%${character.charCodeAt(0).toString(16).toUpperCase().padStart(2, '0')}`

/** Writes a link's target so that it ends where the link does. */
export const escapeLinkTarget = (target: string): string =>
  target
    .replaceAll('\\', '\\\\')
    .replaceAll(/[()]/g, escapeByte)
    .replaceAll(/\s/g, '%20')
    // eslint-disable-next-line no-control-regex
    .replaceAll(/[\u0000-\u001F\u007F]/g, escapeByte)
