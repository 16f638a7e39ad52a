const MARK = /[*_~[\]]/g
/** Nobody sets so many without a blank line, and a parser of markdown takes minutes for a few times as many. */
const MOST_MARKS = 5000

export const isFullOfMarks = (text: string): boolean =>
  text.length > MOST_MARKS && (text.match(MARK)?.length ?? 0) > MOST_MARKS
