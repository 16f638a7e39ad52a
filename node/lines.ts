const LINE_END = 10

/** Years of long texts are more than one text can hold, so each line is read on its own. */
export function linesOf(bytes: Buffer): readonly Buffer[] {
  const lines: Buffer[] = []
  for (let from = 0; from < bytes.length;) {
    const next = bytes.indexOf(LINE_END, from)
    const end = next === -1 ? bytes.length : next
    lines.push(bytes.subarray(from, end))
    from = end + 1
  }
  return lines
}
