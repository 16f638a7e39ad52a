const count = (text: string, mark: string): number => text.split(mark).length - 1

/** Takes away a mark that nothing follows yet, or ends what it began. */
const settle = (text: string, mark: string): string =>
  text.endsWith(mark) ? text.slice(0, -mark.length).trimEnd() : text + mark

/** Ends the code and the emphasis that a growing text has begun, so that half a mark never shows. */
export function closeOpenCodeFence(text: string): string {
  const written = text.trimEnd()
  const fences = written.match(/^[ \t]*```/gm)?.length ?? 0
  if (fences % 2 === 1) return `${written}\n\`\`\``
  const words = written.replace(/^[ \t]*```[\s\S]*?^[ \t]*```/gm, '').replace(/`[^`]*`/g, '')
  if (count(words, '`') % 2 === 1) return settle(written, '`')
  if (count(words, '**') % 2 === 1) return settle(written, '**')
  return /(?:^|[^*])\*$/.test(words) ? written.slice(0, -1) : written
}
