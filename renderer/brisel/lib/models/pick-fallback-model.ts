const USUAL_MODEL = 'gpt'
const PREFERENCE = [USUAL_MODEL, 'gpt-codex', 'fable']

/** Models that are offered under another name as well. */
const ALIASES: ReadonlyMap<string, string> = new Map([['gpt-5.6-sol', USUAL_MODEL]])

/** A model that can be used, as near as possible to the one that was wished for. Empty where there is none. */
export function pickFallbackModel(
  current: string,
  enabled: readonly string[],
  preferred = USUAL_MODEL,
): string {
  const wished = [current, preferred].flatMap((id) => [id, ALIASES.get(id) ?? id])
  return [...wished, ...PREFERENCE].find((id) => id && enabled.includes(id)) ?? enabled[0] ?? ''
}
