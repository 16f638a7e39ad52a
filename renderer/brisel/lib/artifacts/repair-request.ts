/** The message by which the agent is asked to change an artifact for a comment. */
import { asRecord, isRecord, parseJson, textOf } from '../../../../shared/json'

export interface RepairRequest {
  readonly artifactId: string
  readonly repairId: string
  readonly path: string
  /** The place in the artifact that the comment is about. Empty for all of it. */
  readonly selector: string
  readonly thread: readonly { readonly author: string; readonly text: string }[]
}

const BEGINNING = 'Address this artifact review thread.'
const WHOLE = 'General artifact feedback'
const THREAD = 'Complete comment thread:'

const fieldOf = (text: string, name: string): string =>
  new RegExp(`^${name}:[ \\t]*(.*)$`, 'm').exec(text)?.[1]?.trim() ?? ''

function threadOf(text: string): RepairRequest['thread'] {
  const marker = text.indexOf(THREAD)
  const start = marker === -1 ? -1 : text.indexOf('[', marker)
  const comments = start === -1 ? null : parseJson(text.slice(start, text.lastIndexOf(']') + 1))
  if (!Array.isArray(comments)) return []
  return comments.filter(isRecord).flatMap(({ author, text: said }) => {
    const { email, name } = asRecord(author)
    const words = textOf(said).trim()
    return words ? { author: textOf(email) || textOf(name), text: words } : []
  })
}

/** Null for any other message. */
export function parseRepairRequest(text: string): RepairRequest | null {
  if (!text.startsWith(BEGINNING)) return null
  const [artifactId, repairId] = [fieldOf(text, 'Artifact id'), fieldOf(text, 'Repair id')]
  if (!artifactId || !repairId) return null
  const selector = fieldOf(text, 'Selected element')
  return {
    artifactId,
    repairId,
    path: fieldOf(text, 'Source path'),
    selector: selector === WHOLE ? '' : selector,
    thread: threadOf(text),
  }
}
