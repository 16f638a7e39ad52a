import type { Brief, OfferedTool } from './brief'

/** The tools of added servers, those first that can be missed best. Each server keeps its first ones. */
function leastMissed(tools: readonly OfferedTool[]): readonly OfferedTool[] {
  const counts = new Map<string, number>()
  const ranked = tools.flatMap((tool) => {
    if (tool.server === undefined) return []
    const rank = counts.get(tool.server) ?? 0
    counts.set(tool.server, rank + 1)
    return [{ tool, rank }]
  })
  return ranked.toSorted((one, other) => other.rank - one.rank).map(({ tool }) => tool)
}

/** Leaves out tools of added servers until they make up for what is too much. The app's own stay. */
export function withFewerTools(
  brief: Brief,
  excess: number,
  sizeOf: (tool: OfferedTool) => number = sizeOfAdded,
): Brief | null {
  const gone = new Set<OfferedTool>()
  let left = excess
  for (const tool of leastMissed(brief.tools)) {
    if (left <= 0) break
    gone.add(tool)
    left -= sizeOf(tool)
  }
  return gone.size > 0 ? { ...brief, tools: brief.tools.filter((tool) => !gone.has(tool)) } : null
}

/** "Invalid schema for function 'Shop_list': In context=('properties', 'ids'), array schema missing items." */
const ABOUT_ONE = /schema for function|invalid_function|function_declarations\[|\btools\.\d/i
/** Some providers tell by its place which one they mean. */
const PLACE = /(?:function_declarations\[|\btools\.)(\d+)/

/** What is left when a provider can't read how a tool of an added server is described: that one must not cost the others. */
export function withoutOdd(tools: readonly OfferedTool[], refusal: string): readonly OfferedTool[] {
  if (!ABOUT_ONE.test(refusal)) return tools
  const place = Number(PLACE.exec(refusal)?.[1] ?? -1)
  const added = tools.filter(({ server }) => server !== undefined)
  const named = added.filter((tool) => tool === tools[place] || refusal.includes(tool.name))
  const odd = named.length > 0 ? named : added
  return tools.filter((tool) => !odd.includes(tool))
}

/** "Invalid 'tools': array too long. Expected an array with maximum length 128, but got …" */
const ABOUT_THEIR_NUMBER =
  /\b(tools\b(?!\[)|function declarations).*(too (long|many)|max|at most|limit|up to)/is
const ABOUT_MANY = /too many (tools|functions)/i

/** How many tools a provider takes, where its refusal names that. */
export function mostToolsIn(refusal: string, given: number): number | null {
  const isMeant = ABOUT_THEIR_NUMBER.test(refusal) || ABOUT_MANY.test(refusal)
  if (!isMeant || /token/i.test(refusal)) return null
  const numbers = [...refusal.matchAll(/(?<!HTTP )\b\d+\b/g)].map(([text]) => Number(text))
  const fitting = numbers.filter((number) => number > 0 && number < given)
  return fitting.length > 0 ? Math.max(...fitting) : null
}

const sizes = new WeakMap<OfferedTool, number>()

/** In characters, as far as a model gets it. Of the app's own it is none, since they stay. */
export function sizeOfAdded(tool: OfferedTool): number {
  if (tool.server === undefined) return 0
  const { name, description, parameters } = tool
  const size = sizes.get(tool) ?? JSON.stringify({ name, description, parameters }).length
  sizes.set(tool, size)
  return size
}

/** Whose tools are missing now. A model that knows no tools at all isn't meant. */
export function serversCutShort(
  before: readonly OfferedTool[],
  after: readonly OfferedTool[],
): readonly string[] {
  const missing = after.length === 0 ? [] : before.filter((tool) => !after.includes(tool))
  return [...new Set(missing.flatMap(({ server }) => server ?? []))]
}
