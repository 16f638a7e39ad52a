import { asText, textOrNull, trimmed } from '../../../shared/json'
import type { Turns } from '../../agent/turns'
import { empty, json, notFound, refuse } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Conversation } from '../../store/conversations'
import type { Message } from '../../store/message-log'
import { GENERAL } from '../../store/projects'
import type { Stores } from '../../stores'
import { withFewRuns } from './few-runs'
import { removeTask } from '../removal'

const PAGE_LIMIT = 200

export const conversationRoutes = (stores: Stores, turns: Turns) => {
  const { conversations, projects, artifacts } = stores
  const record = (row: Conversation) => {
    const { id, name, path } = projects.of(row)
    return {
      ...row,
      project: name,
      projectId: id,
      projectPath: path,
      disabled_connections: row.disabledConnections,
      scheduled_id: row.scheduledId,
      created_at: row.createdAt,
      updated_at: row.updatedAt,
      in_flight: turns.isRunning(row.id),
    }
  }

  return [
    route('GET /conversations', ({ query }) => {
      const wanted = query.get('project') ?? 'all'
      const fits = (row: Conversation) => {
        const { id, name, isHidden } = projects.of(row)
        return wanted === 'all' ? !isHidden : wanted === id || wanted === name
      }
      const rows = conversations.list().filter(fits)
      const shown = latestOf(rows, numberOf(query.get('limit'), Infinity, PAGE_LIMIT))
      return json({ conversations: shown.map(record) })
    }),
    route('POST /conversations', async (call) => {
      const body = await call.json()
      const project = projects.find(asText(body.projectId) || asText(body.project) || GENERAL)
      if (!project) return notFound('This project')
      const conversation = await conversations.create({
        title: asText(body.topic),
        projectId: project.id,
        harness: asText(body.harness) || 'vekko',
        model: textOrNull(body.model),
      })
      return json(record(conversation), 201)
    }),
    route('GET /conversations/{id}', ({ params: { id = '' } }) => {
      const conversation = conversations.get(id)
      return conversation ? json(record(conversation)) : notFound('This task')
    }),
    route('PATCH /conversations/{id}', async ({ params: { id = '' }, ...call }) => {
      const title = trimmed((await call.json()).title)
      if (title === '') return refuse(400, 'A task needs a title.')
      const changed = await conversations.update(id, { title })
      return changed ? json(record(changed)) : notFound('This task')
    }),
    route('DELETE /conversations/{id}', async ({ params: { id = '' } }) =>
      (await removeTask(stores, turns, id)) ? empty : notFound('This task'),
    ),
    route('GET /conversations/{id}/items', async ({ params: { id = '' }, query }) => {
      if (!conversations.get(id)) return notFound('This task')
      const limit = numberOf(query.get('limit'), PAGE_LIMIT)
      return json(await conversations.messages(id).page(limit, query.get('before')))
    }),
    route('DELETE /conversations/{id}/turns/{message}', async ({ params }) => {
      const { id = '', message = '' } = params
      if (!conversations.get(id)) return notFound('This task')
      await turns.stop(id)
      await turns.writeMissing(id)
      let removed: readonly string[] = []
      await conversations.messages(id).change((messages) => {
        removed = exchangeOf(messages, message)
        return messages.filter((item) => !removed.includes(item.id))
      })
      return removed.length > 0 ? json({ status: 'deleted', ids: removed }) : notFound('This turn')
    }),
    route('POST /conversations/{id}/move', async ({ params: { id = '' }, ...call }) => {
      const body = await call.json()
      const project = projects.find(asText(body.project))
      if (!project) return notFound('This project')
      if (!conversations.get(id)) return notFound('This task')
      const takeAlong = async () => {
        if (body.moveObjects === false) return
        for (const artifact of artifacts.madeIn(id)) await artifacts.moveTo(project, artifact)
      }
      // Where this is cut off, the task is still where people can move it again.
      await takeAlong()
      const moved = await conversations.update(id, { projectId: project.id })
      // What a running turn made meanwhile.
      await takeAlong()
      return moved ? json(record(moved)) : notFound('This task')
    }),
  ]
}

/** Further runs of a schedule are listed where there is room: some come every few minutes. */
const RUNS_FIRST = 20

/** The latest tasks, in their order. Those of the person's own must not go under between scheduled ones. */
function latestOf(rows: readonly Conversation[], limit: number): readonly Conversation[] {
  if (rows.length <= limit) return rows
  const first = new Set(rows.filter(withFewRuns(RUNS_FIRST)).slice(0, limit))
  const others = rows.filter((row) => !first.has(row)).slice(0, limit - first.size)
  const chosen = new Set([...first, ...others])
  return rows.filter((row) => chosen.has(row))
}

const numberOf = (value: string | null, most: number, usual = most) => {
  const number = Math.trunc(Number(value))
  return number > 0 ? Math.min(number, most) : usual
}

/** A message's question with all that answered it; what was added to the running turn included. */
function exchangeOf(messages: readonly Message[], id: string): readonly string[] {
  const at = messages.findIndex((message) => message.id === id)
  if (at === -1) return []
  const opens = (message: Message | undefined) => message?.role === 'user' && !message.addon_of_turn
  let start = at
  while (start > 0 && !opens(messages[start])) start -= 1
  let end = start + 1
  while (end < messages.length && !opens(messages[end])) end += 1
  return messages.slice(start, end).map((message) => message.id)
}
