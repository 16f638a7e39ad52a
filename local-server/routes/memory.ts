import { asText, type JsonRecord, trimmed } from '../../shared/json'
import { json, notFound, refuse } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { memoryId, putMemory } from '../store/memories'
import type { Stores } from '../stores'
import { OWN } from './capabilities'

/** What the agent should know in every task: an entry for each scope, project and category. */
export const memoryRoutes = ({ memory }: Stores) => [
  route('GET /memory', ({ query }) => {
    const project = query.get('project_id')
    const fits = (entry: JsonRecord) =>
      project === null || entry.scope !== 'project' || entry.project_id === project
    return json(
      memory
        .all()
        .filter(fits)
        .map((entry) => ({ ...entry, capabilities: OWN })),
    )
  }),
  route('GET /memory/capabilities', () => json({ canReset: true })),
  route('PUT /memory', async (call) => {
    const body = await call.json()
    if (trimmed(body.category) === '') return refuse(400, 'The memory needs a category.')
    const entry = await putMemory(memory, body, () => asText(body.content))
    return json({ ...entry, capabilities: OWN })
  }),
  route('DELETE /memory', async (call) => {
    const id = memoryId(await call.json())
    const removed = await memory.remove((entry) => entry.id === id)
    return removed > 0 ? json({ status: 'deleted' }) : notFound('This memory')
  }),
  route('DELETE /memory/all', async () => {
    await memory.remove(() => true)
    return json({ status: 'deleted' })
  }),
]
