import type { Turns } from '../agent/turns'
import { text, textOrNull } from '../../http/calls'
import { empty, json, notFound } from '../../http/replies'
import { route } from '../../http/router'
import type { Stores } from '../store/stores'
import type { Conversation } from '../store/conversations'
import type { Message } from '../store/message-log'
import { GENERAL } from '../store/projects'

const PAGE_LIMIT = 200

export const conversationRoutes = (stores: Stores, turns: Turns) => {
  const { conversations, projects, attachments, pins } = stores
  const record = (row: Conversation) => {
    const project = projects.find(row.projectId ?? row.project)
    return {
      ...row,
      project: project?.name ?? row.project,
      projectId: project?.id ?? row.projectId,
      projectPath: project?.path ?? null,
      disabled_connections: row.disabledConnections,
      scheduled_id: row.scheduledId,
      created_at: row.createdAt,
      updated_at: row.updatedAt,
      in_flight: turns.isRunning(row.id),
    }
  }

  return [
    route('GET /conversations', ({ query }) => {
      const project = query.get('project') ?? 'all'
      const rows = conversations.list().map(record)
      const chosen = rows.filter(
        (row) => project === 'all' || row.project === project || row.projectId === project,
      )
      return json({ conversations: chosen.slice(0, numberOf(query.get('limit'), PAGE_LIMIT)) })
    }),
    route('POST /conversations', async (call) => {
      const body = await call.json()
      const project = projects.find(text(body.projectId) || text(body.project) || GENERAL)
      const conversation = await conversations.create({
        title: text(body.topic),
        project: project?.name ?? GENERAL,
        projectId: project?.id ?? null,
        harness: text(body.harness) || 'vekko',
        model: textOrNull(body.model),
      })
      return json(record(conversation), 201)
    }),
    route('GET /conversations/{id}', ({ params: { id = '' } }) => {
      const conversation = conversations.get(id)
      return conversation ? json(record(conversation)) : notFound('This task')
    }),
    route('PATCH /conversations/{id}', async ({ params: { id = '' }, ...call }) => {
      const title = text((await call.json()).title).trim()
      const changed = await conversations.update(id, title ? { title } : {})
      return changed ? json(record(changed)) : notFound('This task')
    }),
    route('DELETE /conversations/{id}', async ({ params: { id = '' } }) => {
      await turns.stop(id)
      if (!(await conversations.remove(id))) return notFound('This task')
      await attachments.removeAll(id)
      await pins.remove((pin) => pin.item_id === id)
      return empty
    }),
    route('GET /conversations/{id}/items', async ({ params: { id = '' }, query }) => {
      if (!conversations.get(id)) return notFound('This task')
      const limit = numberOf(query.get('limit'), PAGE_LIMIT)
      return json(await conversations.messages(id).page(limit, query.get('before')))
    }),
    route('DELETE /conversations/{id}/turns/{message}', async ({ params }) => {
      const { id = '', message = '' } = params
      if (!conversations.get(id)) return notFound('This task')
      await turns.stop(id)
      let removed: readonly string[] = []
      await conversations.messages(id).change((messages) => {
        removed = exchangeOf(messages, message)
        return messages.filter((item) => !removed.includes(item.id))
      })
      return removed.length > 0 ? json({ status: 'deleted', ids: removed }) : notFound('This turn')
    }),
    route('POST /conversations/{id}/move', async ({ params: { id = '' }, ...call }) => {
      const project = projects.find(text((await call.json()).project))
      if (!project) return notFound('This project')
      const fields = { project: project.name, projectId: project.id }
      const moved = await conversations.update(id, fields)
      return moved ? json(record(moved)) : notFound('This task')
    }),
  ]
}

const numberOf = (value: string | null, most: number) => {
  const number = Math.trunc(Number(value))
  return number > 0 ? Math.min(number, most) : most
}

/** A message's question with all that answered it; what was added to the running turn included. */
export function exchangeOf(messages: readonly Message[], id: string): readonly string[] {
  const at = messages.findIndex((message) => message.id === id)
  if (at === -1) return []
  const opens = (message: Message | undefined) => message?.role === 'user' && !message.addon_of_turn
  let start = at
  while (start > 0 && !opens(messages[start])) start -= 1
  let end = start + 1
  while (end < messages.length && !opens(messages[end])) end += 1
  return messages.slice(start, end).map((message) => message.id)
}
