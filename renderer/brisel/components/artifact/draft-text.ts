import { host } from '../../../platform/host'
import { fetchAuthResource, FileLoadError } from '../../state/auth-files'

/** As much as the server itself shows of a file. */
const MOST_CHARACTERS = 200_000

/** Another server than the API's gets no credentials. */
async function fetchDraft(url: string): Promise<Response> {
  const api = new URL(host.getApiOrigin(), location.href)
  if (new URL(url, api).origin === api.origin) return fetchAuthResource(url)
  const response = await fetch(url, { credentials: 'omit' })
  if (!response.ok) throw new FileLoadError(response.status)
  return response
}

/** The beginning of a text that is known by its address alone. */
export async function readDraftText(
  url: string,
): Promise<{ readonly text: string; readonly isCut: boolean }> {
  const { body } = await fetchDraft(url)
  const reader = body?.pipeThrough(new TextDecoderStream()).getReader()
  let text = ''
  while (reader && text.length <= MOST_CHARACTERS) {
    const { value, done } = await reader.read()
    if (done) return { text, isCut: false }
    text += value
  }
  reader?.cancel().catch(() => {})
  return { text: text.slice(0, MOST_CHARACTERS), isCut: text.length > MOST_CHARACTERS }
}
