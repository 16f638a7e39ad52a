/** How a discussion is put to the agent in words. */
import { isRecord, parseJson, textOf } from '../../../../shared/json'
import { cut } from '../../../lib/cut'
import { sharedTranslator } from '../../../lib/i18n'
import { splitCommentImages } from './images'
import type { Thread } from './thread'

const LONGEST_PLACE = 300
const LONGEST = 4000

function lead(selector: string): string {
  const t = sharedTranslator('artifacts')
  const anchor = parseJson(selector)
  if (!selector) return t('quickEdit.comment.onArtifact')
  if (!isRecord(anchor)) {
    return t('quickEdit.comment.onElement', { selector: selector.slice(0, LONGEST_PLACE) })
  }
  const quote = textOf(anchor['quote']).replaceAll(/\s+/g, ' ').trim().slice(0, LONGEST_PLACE)
  return quote ? t('quickEdit.comment.onText', { quote }) : t('quickEdit.comment.onArtifact')
}

export function commentAgentRequest({ selector, text, replies }: Thread): string {
  const said = [text, ...replies.map((reply) => reply.text)]
    .map((one) => splitCommentImages(one).body.trim())
    .filter(Boolean)
    .map((one) => `> ${one.replaceAll('\n', '\n> ')}`)
  return cut([lead(selector), ...said].join('\n'), LONGEST)
}
