import type { ProviderValidation } from '../../shared/ipc-records'
import { chatModelsOf } from '../../shared/chat-models'
import { parseJson } from '../../shared/json'
import type { HttpRequest } from '../system/http-request'

const MOST_NAMED = 8
const WHO = 'this server'
const ABOUT_THE_MODEL =
  /model\b.*\b(not|n['’]t|no|unknown|invalid)\b|(unknown|invalid|no such) model/i

/** What a provider has to talk with. Empty where it doesn't tell. */
export async function askForModels(
  request: HttpRequest,
  url: string,
  headers: Readonly<Record<string, string>>,
): Promise<readonly string[]> {
  const answer = await request(url, { headers }).catch(() => null)
  return chatModelsOf(parseJson(answer?.body ?? ''))
}

/** A refusal of a model's name, with the names that the server would take. */
export async function withOfferedModels(
  refused: ProviderValidation,
  request: HttpRequest,
  url: string,
  headers: Readonly<Record<string, string>>,
): Promise<ProviderValidation> {
  if (refused.ok || !ABOUT_THE_MODEL.test(refused.error ?? '')) return refused
  const names = await askForModels(request, url, headers)
  if (names.length === 0) return refused
  const more = names.length > MOST_NAMED ? ` (+${names.length - MOST_NAMED})` : ''
  return {
    ok: false,
    error: `${refused.error} – ${WHO} has ${names.slice(0, MOST_NAMED).join(', ')}${more}.`,
  }
}
