/** Pictures in notebooks, pages and address cards: written in letters, on one line or on many. */
const DATA =
  /(?<![A-Za-z\d+/=])[A-Za-z\d+/=]{4000,}|(?<=[^A-Za-z\d+/]|\\n)(?:[A-Za-z\d+/]{60,80}(?:\\n|\r?\n[ \t]?)){60,}/g

const LEFT_OUT = 'characters of data, left out here]'

/** Nobody reads them, and they take more room than all the rest. Codes of genes are no such data. */
export const withoutData = (text: string): string =>
  text.replaceAll(DATA, (data) =>
    /[a-z]/.test(data) && /[A-Z]/.test(data) && /\d/.test(data)
      ? `[${data.length} ${LEFT_OUT}`
      : data,
  )

/** Whoever writes such a text as a whole would lose them. */
export const lacksData = (text: string): boolean => text.includes(LEFT_OUT)
