import { asList, asText, isRecord } from './json'

const NOT_FOR_CHAT = /embed|whisper|tts|audio|realtime|moderation|dall-e|image|transcribe|davinci/i

/** The models that somebody can talk with, of what a provider lists. */
export function chatModelsOf(list: unknown): readonly string[] {
  // One server leaves out what others put around the list.
  const rows = asList(isRecord(list) ? list['data'] : list)
  return rows
    .flatMap((row) => (isRecord(row) ? [asText(row['id']).replace(/^models\//, '')] : []))
    .filter((id) => id !== '' && !NOT_FOR_CHAT.test(id))
}
