import { isRecord, isText, textsOf } from '../../../shared/json'
import type { ModelCall } from '../../models/model'
import { refused } from '../tools/tool'
import type { ToolAnswer } from '../tools/tool'

/** "{{read_file.content}}", "<contents of notes.md>", "$read_file.result": a line of nothing else. */
const STAND_IN =
  /^[^\S\n]*(?:(?:\{{1,2}|<|\[|\$\{) ?(?![!/*%#])([^=<>[\]{}"'\n]{3,200})(?:\}{1,2}|>|\])|\$([\w.]{3,}))[^\S\n]*$/gm
const RESULT = /[\s._](?:content|output|response|result|text)s?$/i

const textsWithin = (value: unknown): readonly string[] => {
  if (isText(value)) return [value]
  if (Array.isArray(value)) return value.flatMap(textsWithin)
  return isRecord(value) ? Object.values(value).flatMap(textsWithin) : []
}

/**
 * Some ask for a file and write another one with it in the same answer, before they have read it: where its words
 * should be, something stands for them. Answers what such a call is told. Whoever makes it again alone means it.
 */
export function standInRefused(call: ModelCall, calls: readonly ModelCall[]): ToolAnswer | null {
  const earlier = calls.slice(0, calls.indexOf(call))
  if (earlier.length === 0) return null
  const files = earlier.flatMap(({ args }) => textsOf(Object.values(args)).filter(isFileName))
  const isStandIn = (said: string) =>
    (RESULT.test(said) && earlier.some(({ name }) => said.startsWith(name))) ||
    (said.includes(' ') && files.some((file) => said.includes(file)))
  const lines = textsWithin(call.args).flatMap((text) => [...text.matchAll(STAND_IN)])
  const [line] = lines.find(([, said = '', named = said]) => isStandIn(named.trim())) ?? []
  if (line === undefined) return null
  const told = `“${line.trim()}” would stand there as it is. By now you know what it stands for`
  return refused(`Nothing was done: ${told}: write that yourself.`)
}

const isFileName = (text: string) => /^\S+\.\w+$/.test(text)
