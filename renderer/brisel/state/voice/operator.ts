/** Sees to what somebody wants on a call: a model decides, and the App acts, round by round. */
import { asRecord, type JsonRecord } from '../../../../shared/json'
import { messageOf } from '../../../lib/message-of'
import { voiceOperate } from '../../api/voice'

const MOST_ROUNDS = 6
const MOST_MESSAGES = 40
const LONGEST_REQUEST = 8000
const LONGEST_RESULT = 4000

/** What it can make the App do. Each answers with a sentence, or fails with one. */
export type CallTools = Readonly<Record<string, (given: JsonRecord) => string | Promise<string>>>

export interface OperatorSight {
  /** What the person sees. */
  readonly snapshot: () => string
  readonly widgets: () => readonly JsonRecord[]
}

/** @param history of the call so far, to which this request is added once it is answered */
export async function runOperatorLoop(
  asked: string,
  history: JsonRecord[],
  sight: OperatorSight,
  tools: CallTools,
  operate = voiceOperate,
): Promise<string> {
  const isLong = asked.length > LONGEST_REQUEST
  const content = isLong ? `…${asked.slice(1 - LONGEST_REQUEST)}` : asked
  const messages: JsonRecord[] = [{ role: 'user', content }]
  const end = (reply: string): string => {
    history.push(...messages, { role: 'assistant', content: reply })
    return reply
  }
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    const known = [...history, ...messages].slice(-MOST_MESSAGES)
    const answer = await operate(known, sight.snapshot(), sight.widgets())
    if (answer.tool_calls.length === 0) return end(answer.content.trim() || 'Done.')
    messages.push({
      role: 'assistant',
      content: answer.content,
      tool_calls: answer.tool_calls.map(({ id, name, arguments: given }) => ({
        id,
        type: 'function',
        function: { name, arguments: JSON.stringify(given ?? {}) },
      })),
    })
    for (const { id, name, arguments: given } of answer.tool_calls) {
      const result = await runTool(tools, name, asRecord(given))
      const told = result.slice(0, LONGEST_RESULT)
      messages.push({ role: 'tool', tool_call_id: id, content: told })
    }
  }
  return end('That took more steps than I can take on a call. Have a look at the screen.')
}

async function runTool(tools: CallTools, name: string, given: JsonRecord): Promise<string> {
  const tool = Object.hasOwn(tools, name) ? tools[name] : undefined
  if (!tool) return `There is no action called ${name}.`
  try {
    return (await tool(given)) || 'Done.'
  } catch (error) {
    return `That failed: ${messageOf(error)}`
  }
}
