/** Deeper than anybody nests lists and quotations: a model that repeats itself, or a drawn line. */
const DEEP = /^(?![ \t*-]*$)(?:[ \t]*(?:>|(?:[-+*]|\d{1,9}[.)])(?=[ \t]))){50,}/gm

const FIRST_MARK = /^[ \t]*(?:[>+*-]|\d+[.)])/

/** Shows all such marks but the first as they are: as elements they are more than a page can hold. */
export const flattenDeepNesting = (text: string): string =>
  text.replaceAll(DEEP, (marks) => {
    const first = FIRST_MARK.exec(marks)?.[0] ?? ''
    return first + marks.slice(first.length).replaceAll(/[>+*.)-]/g, '\\$&')
  })
