/** Tasks in the words of somebody who tells of them on the phone. */
import { stepTitle } from '../turn/turn-activity'
import type { DisplayMessage, TaskRecord } from '../turn/types'
import type { FoundTask } from './task-search'

const MOST_STEPS = 25
const MOST_THOUGHT = 300
const MOST_ANSWER = 1200

/** "in “Orders”", or how it reads in a list. */
export const taskLine = ({ id, title, project, running }: FoundTask): string =>
  `- id ${id}: "${title || 'Untitled'}" in "${project}"${running ? ', running now' : ''}`

const isOfAgent = ({ role }: DisplayMessage): boolean =>
  role === '_streaming' || role === 'assistant'

export function taskStepSummary({ title, messages }: Pick<TaskRecord, 'title' | 'messages'>) {
  const message = messages.find(({ role }) => role === '_streaming') ?? messages.findLast(isOfAgent)
  if (!message) return `${title ? `"${title}"` : 'This task'} has no steps yet.`
  const isRunning = message.role === '_streaming'
  const steps = (message.steps ?? []).filter((step) => stepTitle(step) || step.badge)
  const left = steps.length - MOST_STEPS
  const rows = steps.slice(-MOST_STEPS).map((step) => {
    const hasFailed = step.cellStatus === 'error' || step.cellStatus === 'timeout'
    const state = step.status === 'in_progress' ? ' (running)' : hasFailed ? ' (failed)' : ''
    return `- ${stepTitle(step) || step.badge}${state}`
  })
  const thought = isRunning ? message.currentThought?.text : undefined
  const answer = message.content?.trim().slice(0, MOST_ANSWER)
  return [
    isRunning ? 'Running now. Its steps so far:' : 'Its last turn finished. Its steps:',
    left > 0 && `(${left} earlier steps left out)`,
    ...(rows.length > 0 ? rows : ['- no steps']),
    thought && `Thinking: ${thought.slice(0, MOST_THOUGHT)}`,
    answer && `Its answer${isRunning ? ' so far' : ''}: ${answer}`,
  ]
    .filter(Boolean)
    .join('\n')
}

const MOST_MESSAGES = 4
const MOST_MESSAGE = 350

/** What the person sees when they call from a task. */
export function conversationContext(task: TaskRecord | undefined, agent: string): string {
  if (!task) return ''
  const messages = task.messages.filter(
    ({ role, content }) => (role === 'user' || role === 'assistant') && content?.trim(),
  )
  const lines = messages.slice(-MOST_MESSAGES).map(({ role, content = '' }) => {
    const who = role === 'user' ? 'The user' : agent
    return `${who}: ${content.trim().slice(0, MOST_MESSAGE)}`
  })
  const heading = lines.length > 0 ? ['Its latest messages:'] : []
  return [`The user is in a task called "${task.title}".`, ...heading, ...lines].join('\n')
}
