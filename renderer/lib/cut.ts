/** Shortens a longer text to `kept` characters, without leaving half of one behind. */
export const cut = (text: string, longest: number, kept = longest - 1): string =>
  text.length > longest
    ? `${text
        .slice(0, kept)
        .replace(/[\uD800-\uDBFF]$/, '')
        .trimEnd()}…`
    : text
