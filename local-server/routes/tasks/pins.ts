import { asText } from '../../../shared/json'
import { json, refuse } from '../../../node/http/replies'
import { route } from '../../../node/http/router'
import type { Item } from '../../../node/collection'
import type { Stores } from '../../stores'

export const pinRoutes = ({ pins, conversations }: Stores) => {
  const pin = (type: string, item: string, title: string) => {
    const id = `${type}:${item}`
    const known = pins.get(id)
    const created_at = asText(known?.created_at) || new Date().toISOString()
    return pins.put({ id, item_type: type, item_id: item, title, created_at })
  }

  /** A task may have another name since. */
  const named = (known: Item) => {
    const title = conversations.get(asText(known.item_id))?.title
    return title ? { ...known, title } : known
  }

  return [
    route('GET /pins', () => json({ pins: pins.all().map(named) })),
    route('POST /pins', async (call) => {
      const { item_type: type, item_id: item, title } = await call.json()
      if (asText(item) === '') return refuse(400, 'It is not said what to pin.')
      return json(await pin(asText(type) || 'conversation', asText(item), asText(title)))
    }),
    route('DELETE /pins/{id}', async ({ params: { id = '' }, query }) => {
      const type = query.get('item_type') ?? 'conversation'
      await pins.remove((known) => known.item_id === id && known.item_type === type)
      return json({ status: 'deleted', item_id: id })
    }),
    // Opening a task does not pin it here: whether it earns a pin is for the agent to learn.
    route('POST /pins/{id}/visit', ({ params: { id = '' } }) =>
      json({ status: 'ok', pinned: pins.get(`conversation:${id}`) !== undefined }),
    ),
  ]
}
