/**
 * Markdown's marks inside a line have no place in sheets and slides. No pattern looks past the next mark of
 * its kind, or a long line of unclosed ones would take minutes. 2**10 is a power, ______ a line to write on,
 * and __init__.py a name.
 */
export const plain = (line: string): string =>
  line
    .replaceAll(/!?\[([^[\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, '$1')
    .replaceAll(/(\*\*(?!(?<=\d\*\*)\d)|`)(.+?)\1/g, (_, sign: string, words: string) =>
      sign === '`' ? words : plain(words),
    )
    .replaceAll(/(?<!\w)__(?!_)((?:(?!__).)+)__(?![\w(]|\.\w)/g, '$1')
    .replaceAll(/(?<![\w*])\*(?![\s*])([^*]+)(?<!\s)\*(?![\w*])/g, '$1')

export const isTableLine = (line: string) => line.trimStart().startsWith('|')

/** The rows of a Markdown table, without the line under its heading. */
export const tableRows = (lines: readonly string[]): readonly (readonly string[])[] =>
  lines
    .filter((line) => !/^[\s|:-]+$/.test(line) || !line.includes('-'))
    .map((line) =>
      line
        .trim()
        .replaceAll(/^\||\|$/g, '')
        .split(/(?<!\\)\|/)
        .map((cell) => cell.replaceAll('\\|', '|').trim()),
    )
