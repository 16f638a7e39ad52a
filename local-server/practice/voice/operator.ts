/** Decides what the App does for somebody on a practice call. It knows a few sentences, and no more. */
import { asRecord, asText, isRecord, type JsonRecord, trimmed } from '../../../shared/json'

export interface Decision {
  readonly content: string
  readonly tool_calls: readonly {
    readonly id: string
    readonly name: string
    readonly arguments: JsonRecord
  }[]
}

let calls = 0
const act = (name: string, given: JsonRecord = {}): Decision => {
  calls += 1
  return { content: '', tool_calls: [{ id: `call-${calls}`, name, arguments: given }] }
}
const say = (content: string): Decision => ({ content, tool_calls: [] })

/** What the page tells of a task that waits, and the answers that it takes. */
interface Waiting {
  readonly taskId: string
  readonly needs: string
}

const waitingIn = (snapshot: string): readonly Waiting[] =>
  [
    ...snapshot.matchAll(/waiting on the user in task (\S+) [^\n]*\n((?:(?:- |  )[^\n]*\n?)+)/g),
  ].map(([, taskId = '', needs = '']) => ({ taskId, needs }))

const optionsOf = ({ needs }: Waiting): readonly string[] =>
  [...needs.matchAll(/^ {2}- option "(.+?)"/gm)].map(([, label = '']) => label)

function answerWaiting(request: string, snapshot: string): Decision | null {
  for (const waiting of waitingIn(snapshot)) {
    const { taskId, needs } = waiting
    const option = optionsOf(waiting).find((label) => request.includes(label.toLowerCase()))
    if (option) return act('answer_question', { task_id: taskId, option })
    if (needs.includes('cancel_step') && /\b(?:cancel|no)\b/.test(request)) {
      return act('cancel_step', { task_id: taskId })
    }
    if (needs.includes('browser_done') && /\b(?:done|did it)\b/.test(request)) {
      return act('browser_done', { task_id: taskId })
    }
  }
  return null
}

/** The task on screen, or the one in which the call gave work last. */
const taskMeant = (snapshot: string): string | undefined =>
  /^(?:On screen: the task|The task this call last gave Vekko work in) \(id (\S+)\)/m.exec(
    snapshot,
  )?.[1]

const actOnTask =
  (tool: string) =>
  (_: string, snapshot: string): Decision => {
    const id = taskMeant(snapshot)
    return id ? act(tool, { task_id: id }) : say('Nothing is running.')
  }

/** The sentences that it knows, and what they make it do. */
const KNOWN: readonly (readonly [RegExp, (found: string, snapshot: string) => Decision])[] = [
  [/\bhang up\b/, () => act('hang_up')],
  [/working on/, actOnTask('task_steps')],
  [/^stop\b/, actOnTask('stop_task')],
  [/^(?:yes,? )?approve (?:it|that|this)\b/, () => say('You approve that on the screen.')],
  [/^find (.+)/, (query) => act('search_tasks', { query })],
  [/^open the project (.+)/, (project) => act('open_project', { project })],
  [/^create the project (.+)/, (name) => act('create_project', { name })],
  [/^speak as (\w+)/, (voice) => act('change_voice', { voice })],
]

/** @param snapshot what the page shows */
export function decide(messages: readonly unknown[], snapshot: string): Decision {
  const last = messages.at(-1)
  const { role, content } = asRecord(last)
  if (role === 'tool') return afterTool(asText(content), messages)
  const asked = trimmed(content)
  const request = asked.toLowerCase().replace(/[.?!]+$/, '')
  const answer = answerWaiting(request, snapshot)
  if (answer) return answer
  for (const [sentence, decideOn] of KNOWN) {
    const found = sentence.exec(request)
    if (found) return decideOn(found[1] ?? '', snapshot)
  }
  return act('ask_vekko', { request: asked, task_id: 'new' })
}

/** The first thing that a search found is opened; all else is told as it came. */
function afterTool(result: string, messages: readonly unknown[]): Decision {
  const found = /^Tasks matching[^\n]*\n- id (\S+):/.exec(result)?.[1]
  if (found) return act('open_task', { task_id: found })
  const asked = messages.findLast((one) => isRecord(one) && one['role'] === 'user')
  if (result.startsWith('Not started')) {
    return act('queue_for_vekko', { request: asText(isRecord(asked) && asked['content']) })
  }
  return say(result.replace(/ (?:Tell the user|Don't wait)[^]*$/, ''))
}
