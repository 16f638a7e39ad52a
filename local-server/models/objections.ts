import { ProviderError } from './model'
import type { ModelRequest } from './model'

/** For some models, or for their tools. */
export const ONLY_RESPONSES = /\bv1\/responses\b/

/** What some servers refuse in a request, told by the words of their refusal. */
const OBJECTIONS = {
  /** To be asked for what an answer took. */
  counts: /stream_options/,
  /** This protocol. */
  completions: ONLY_RESPONSES,
  effort: /reasoning_effort/,
  /** To answer before others are answered. */
  priority: /service[_ ]tier|priority processing/i,
  /** Their own thoughts, when they come back. */
  thoughts: /reasoning\w*.*(unsupported|not permitted|unknown|remove)/i,
  /** Words of the person right after those of a tool, or after others of theirs. */
  turns: /role 'user' after role|roles must alternate/i,
  /** What only some know of the schemas of tools. */
  schemas: /invalid (json )?schema|input_schema|function_declarations|function\.parameters/i,
  descriptions: /function\.description/,
  /** Room for a long answer. */
  length: /maximum allowed number of output tokens/,
  marks: /cache_control/,
} as const

type Objection = keyof typeof OBJECTIONS
export type Objections = ReadonlySet<Objection>

const NAMES = Object.keys(OBJECTIONS) as readonly Objection[]
const known = new Map<string, Objections>()

/** Asks without what this server has refused for this model, now or before. */
export async function* heeding<Part>(
  { connection, model }: ModelRequest,
  ask: (met: Objections) => AsyncGenerator<Part>,
): AsyncGenerator<Part> {
  const id = `${connection.baseUrl} ${model}`
  for (;;) {
    const met = known.get(id) ?? new Set()
    let hasBegun = false
    try {
      for await (const part of ask(met)) {
        hasBegun = true
        yield part
      }
      return
    } catch (error) {
      // An answer that broke off would be there twice.
      if (hasBegun || !(error instanceof ProviderError)) throw error
      const next = NAMES.find((name) => !met.has(name) && OBJECTIONS[name].test(error.message))
      if (!next) throw error
      known.set(id, new Set([...met, next]))
    }
  }
}
