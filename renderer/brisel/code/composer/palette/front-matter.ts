export interface SkillText {
  readonly metadata: readonly (readonly [label: string, value: string])[]
  readonly body: string
}

/** Parts what a skill says about itself from what it tells the agent. The lines are read as they stand. */
export function parseSkillFrontMatter(text: string): SkillText {
  const opening = /^---\r?\n/.exec(text)?.[0].length
  const end = opening === undefined ? -1 : text.indexOf('\n---', opening)
  if (opening === undefined || end === -1) return { metadata: [], body: text }
  const metadata = text
    .slice(opening, end)
    .split('\n')
    .flatMap((line) => {
      const colon = line.indexOf(':')
      const label = line.slice(0, Math.max(colon, 0)).trim().replaceAll('-', ' ')
      const value = line.slice(colon + 1).trim()
      return label && value ? [[label, value] as const] : []
    })
  return { metadata, body: text.slice(end + '\n---'.length).trimStart() }
}
