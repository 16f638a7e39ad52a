import { MODEL_PROVIDERS, PROVIDER_IDS } from '../../shared/model-providers'
import type { ProviderId } from '../../shared/model-providers'

const hostOf = (address: string) => URL.parse(address)?.hostname ?? ''

const PROVIDER_OF_HOST: ReadonlyMap<string, ProviderId> = new Map(
  PROVIDER_IDS.flatMap((id) => {
    const { protocol, address } = MODEL_PROVIDERS[id]
    return protocol === 'messages' || address === '' ? [] : [[hostOf(address), id]]
  }),
)

/** The first run keeps well-known providers as addresses, like any model server. */
export const providerAt = (address: string) => PROVIDER_OF_HOST.get(hostOf(address))

type Values = Readonly<Record<string, string>>

/**
 * Gives the key to whom it is for: the first run has one name for the keys of all servers that speak
 * the same protocol. A well-known provider whose key was removed is no model server of one's own.
 */
export function sortKeys(values: Values): Values {
  const { openai_base_url: address, openai_api_key: key, ...others } = values
  const provider = providerAt(address ?? '')
  if (provider) {
    const named = Object.entries(others).map(([name, value]) => [
      name,
      name.endsWith('_provider') && value === 'openai_compatible' ? provider : value,
    ])
    const own = key === undefined ? {} : { [MODEL_PROVIDERS[provider].keySetting]: key }
    return { ...Object.fromEntries(named), ...own }
  }
  if (!address || key === undefined) return values
  return { ...others, openai_base_url: address, openai_compatible_api_key: key }
}
