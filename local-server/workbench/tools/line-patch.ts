const CONTEXT = 3

/** What follows the last line end is no line. */
const linesOf = (text: string) => (text === '' ? [] : text.replace(/\n$/, '').split('\n'))

/** A unified diff of one changed place: from the first line that differs to the last. */
export function linePatch(path: string, before: string, after: string): string {
  const [old, next] = [linesOf(before), linesOf(after)]
  const shortest = Math.min(old.length, next.length)
  let start = 0
  while (start < shortest && old[start] === next[start]) start += 1
  let same = 0
  while (same < shortest - start && old.at(-1 - same) === next.at(-1 - same)) same += 1
  const from = Math.max(0, start - CONTEXT)
  const lead = old.slice(from, start)
  const removed = old.slice(start, old.length - same)
  const added = next.slice(start, next.length - same)
  const tail = old.slice(old.length - same).slice(0, CONTEXT)
  const span = ({ length }: readonly string[]) => {
    const count = lead.length + length + tail.length
    return `${count === 0 ? from : from + 1},${count}`
  }
  const marked = (sign: string, lines: readonly string[]) => lines.map((line) => sign + line)
  const body = [
    ...marked(' ', lead),
    ...marked('-', removed),
    ...marked('+', added),
    ...marked(' ', tail),
  ]
  const head = [`--- a/${path}`, `+++ b/${path}`, `@@ -${span(removed)} +${span(added)} @@`]
  return `${[...head, ...body].join('\n')}\n`
}
