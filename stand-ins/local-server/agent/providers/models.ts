import { isFields, list, text } from '../../../http/calls'
import type { HostedCredential } from '../../store/hosted-credential'
import type { Settings } from '../../store/settings'
import { apiUrl, completionsHeaders } from './chat-completions-api'
import type { Connection, ProviderType } from './connections'
import { connectionOf, isUsable, PROVIDERS } from './connections'
import { messagesHeaders } from './messages-api'

/** Offered while the provider itself was not asked yet, or does not tell. */
const KNOWN_MODELS: Readonly<Record<ProviderType, readonly string[]>> = {
  quorl_cloud: ['verdile_ruv'],
  anthropic: ['claude-sonnet-4-6', 'claude-opus-4-6', 'claude-haiku-4-5'],
  openai: ['gpt-5.5', 'gpt-5.5-mini'],
  gemini: ['gemini-2.5-pro', 'gemini-2.5-flash'],
  openai_compatible: [],
}

const LIST_TIMEOUT_MS = 4000
const NOT_FOR_CHAT = /embed|whisper|tts|audio|realtime|moderation|dall-e|image|transcribe|davinci/i

export const defaultModel = (type: ProviderType) => KNOWN_MODELS[type][0] ?? ''

/** The provider types as the page's model catalogue spells them. */
const uiType = (type: ProviderType) => type.replaceAll('_', '-')

export interface ModelCatalogue {
  /** Answers at once with what is known; `refresh` asks the connected providers first. */
  readonly read: (refresh: boolean) => Promise<object>
}

export function openModelCatalogue(settings: Settings, hosted: HostedCredential): ModelCatalogue {
  const asked = new Map<string, readonly string[]>()

  /** A list belongs to an address and a key: another server has other models. */
  async function modelsOf(connection: Connection, refresh: boolean) {
    const id = `${connection.baseUrl} ${connection.key}`
    const known = asked.get(id)
    if (!isUsable(connection) || (known && !refresh)) return known ?? KNOWN_MODELS[connection.type]
    const models = await listModels(connection).catch(() => [])
    if (models.length > 0) asked.set(id, models)
    return asked.get(id) ?? KNOWN_MODELS[connection.type]
  }

  return {
    async read(refresh) {
      const entries = await Promise.all(
        PROVIDERS.map(async (type) => {
          const models = await modelsOf(connectionOf(type, settings, hosted), refresh)
          return [uiType(type), models] as const
        }),
      )
      const pairs = entries.map(([type, models]) => {
        const [first = '', ...others] = models
        return [type, [first, first, others.at(-1) ?? first]] as const
      })
      return {
        recommendedModels: Object.fromEntries(entries),
        recommendedPair: Object.fromEntries(pairs),
        quorlCatalog: 'live',
        imageModels: [],
        imageModelDefault: '',
        modelEfforts: {},
        modelEnabled: {},
        modelDisabledReasons: {},
        modelCoveredByTier: {},
        modelLabels: { verdile_ruv: 'Verdile Ruv' },
        modelProviders: {},
        modelFamilies: {},
        gate: null,
        routing: null,
        refreshScopes: ['all'],
      }
    },
  }
}

async function listModels(connection: Connection): Promise<readonly string[]> {
  const messages = connection.protocol === 'messages'
  const url = messages
    ? `${connection.baseUrl.replace(/\/+$/, '')}/v1/models?limit=100`
    : apiUrl(connection, '/models')
  const headers = messages ? messagesHeaders(connection) : completionsHeaders(connection)
  const signal = AbortSignal.timeout(LIST_TIMEOUT_MS)
  const response = await fetch(url, { headers, signal })
  const answer: unknown = response.ok ? await response.json() : null
  const rows = isFields(answer) ? list(answer.data) : []
  return rows
    .flatMap((row) => (isFields(row) ? [text(row.id).replace(/^models\//, '')] : []))
    .filter((id) => id !== '' && !NOT_FOR_CHAT.test(id))
}
