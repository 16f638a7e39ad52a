/** What only frames a text: the ends of code, lines drawn between parts, and blank ones. */
const FRAME = /^(?:\s*(?:`{3,}|~{3,})|[-=*_|:\s]*$)/

/** The lines of a text by which it can be called. One of nothing else is called by what there is. */
export function sayingLines(text: string): readonly string[] {
  const lines = text.split('\n')
  const saying = lines.filter((line) => !FRAME.test(line))
  return saying.length > 0 ? saying : lines
}
