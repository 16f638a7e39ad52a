/** What the practice voice can say. It has a few sentences, and hums all else. */
import done from './clips/done.wav?inline'
import goodbye from './clips/goodbye.wav?inline'
import hello from './clips/hello.wav?inline'
import onIt from './clips/on-it.wav?inline'
import question from './clips/question.wav?inline'
import { hum } from './sound'

const SENTENCES: readonly (readonly [RegExp, string])[] = [
  [/practice voice/, hello],
  [/ is on it|^Sent to /, onIt],
  [/ asks the user| needs the user| waiting for the user/, question],
  [/ finished "/, done],
  [/\b(?:goodbye|talk to you)\b/i, goodbye],
]
const HEAD_BYTES = 44

export function soundOf(words: string): Buffer {
  const clip = SENTENCES.find(([sentence]) => sentence.test(words))?.[1]
  if (clip === undefined) return hum(words)
  return Buffer.from(clip.slice(clip.indexOf(',') + 1), 'base64').subarray(HEAD_BYTES)
}
