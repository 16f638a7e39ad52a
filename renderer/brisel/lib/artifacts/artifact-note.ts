/** What ties a message to an artifact: a line at its end, which the agent reads and the chat hides. */
import { parseJson } from '../../../../shared/json'
import type { ArtifactRecord } from './artifact-kinds'

export function withArtifactNote({ slug, title }: ArtifactRecord, text: string): string {
  const name = slug || title
  return name ? `${text}\n\n(About the artifact \`${name}\`.)` : text
}

/** What a person sent off from a page in the conversation, with what they entered there. */
export function inlineArtifactSubmission(
  artifact: ArtifactRecord,
  text: string,
  data: unknown,
): string {
  const message = text.trim() || 'Submitted from the inline artifact.'
  const entered = JSON.stringify(data ?? null, null, 2) ?? 'null'
  return `${withArtifactNote(artifact, message)}\n\n\`\`\`json\n${entered}\n\`\`\``
}

export interface ArtifactNote {
  readonly text: string
  readonly slug: string
  /** What was entered in its page, as it was sent. Empty where nothing was. */
  readonly json: string
}

const NOTE = /^(.*)\n\n\(About the artifact `([^`]+)`\.\)(?:\n\n```json\n(.*)\n```)?$/s

/** Null for a message that speaks of no artifact. */
export function parseArtifactNote(message: string): ArtifactNote | null {
  const [, text = '', slug = '', json = ''] = NOTE.exec(message) ?? []
  if (text.trim() === '' || (json !== '' && parseJson(json) === undefined)) return null
  return { text, slug, json }
}
