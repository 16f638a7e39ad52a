import { isRecord } from '../../../shared/json'
import type { JsonRecord } from '../../../shared/json'
import { list, text } from '../../../node/http/calls'
import { Refusal } from '../../workbench/refusal'
import type { Message } from '../../workbench/turn'

/** What a person has written, with the files and places that they point at. */
export function messageIn(body: JsonRecord): Message {
  const prompt = text(body.prompt).trim()
  if (prompt === '') throw new Refusal(400, 'The message is empty.')
  return { prompt, attachments: list(body.attachments).filter(isRecord) }
}
