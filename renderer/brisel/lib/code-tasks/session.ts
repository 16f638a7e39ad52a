/** What a coding session shows of its changes, skills and messages. */
import { formatList, sharedTranslator } from '../../../lib/i18n'

interface DiffStats {
  readonly additions: number
  readonly deletions: number
}

/** @public for the changes of the code workspace */
export const sumDiffStats = (files: readonly DiffStats[]): DiffStats => ({
  additions: files.reduce((sum, { additions }) => sum + additions, 0),
  deletions: files.reduce((sum, { deletions }) => sum + deletions, 0),
})

interface SupersedingSkill {
  readonly supersedes?: readonly { readonly source_name: string; readonly name: string }[]
}

export function supersedesText({ supersedes = [] }: SupersedingSkill): string {
  if (supersedes.length === 0) return ''
  const skills = formatList(supersedes.map(({ source_name, name }) => `${source_name}/${name}`))
  return sharedTranslator('code')('presentation.replaces', { skills })
}

interface SessionEvent {
  readonly type: string
  readonly phase?: string | null
  readonly text?: string
}

/** Each message once, the newest first. */
export function userMessageHistory(events: readonly SessionEvent[]): readonly string[] {
  const texts = events.flatMap(({ type, phase, text }) =>
    type === 'user_message' && phase === 'completed' && text ? [text] : [],
  )
  return [...new Set(texts.toReversed())]
}
