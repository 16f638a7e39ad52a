/** The first run keeps well-known providers as addresses, like any model server. */
const TYPE_OF_HOST = new Map([
  ['api.openai.com', 'openai'],
  ['generativelanguage.googleapis.com', 'gemini'],
])

type Values = Readonly<Record<string, string>>

/**
 * Gives the key to whom it is for: the first run has one name for the keys of all servers that speak
 * the same protocol.
 */
export function sortKeys(values: Values): Values {
  const { openai_base_url: address, openai_api_key: key, ...others } = values
  if (!address || key === undefined) return values
  const type = TYPE_OF_HOST.get(URL.parse(address)?.hostname ?? '')
  if (!type) return { ...others, openai_base_url: address, openai_compatible_api_key: key }
  const named = Object.entries(others).map(([name, value]) => [
    name,
    name.endsWith('_provider') && value === 'openai_compatible' ? type : value,
  ])
  return { ...Object.fromEntries(named), [`${type}_api_key`]: key }
}
