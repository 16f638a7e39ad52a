import { type JsonRecord, recordsOf, trimmed } from '../../../shared/json'
import { Refusal } from '../../workbench/refusal'
import type { Message } from '../../workbench/turn'

/** What a person has written, with the files and places that they point at. */
export function messageIn(body: JsonRecord): Message {
  const prompt = trimmed(body.prompt)
  if (prompt === '') throw new Refusal(400, 'The message is empty.')
  return { prompt, attachments: recordsOf(body.attachments) }
}
