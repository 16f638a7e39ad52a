import { json, notFound } from '../../node/http/replies'
import { route } from '../../node/http/router'
import type { Stores } from '../stores'

const MOST = 50

/** What happened while the person was elsewhere: how scheduled runs ended. The newest come first. */
export const noticeRoutes = ({ notices }: Stores) => {
  const unread = () => notices.all().filter(({ readAt }) => !readAt)
  const readNow = () => new Date().toISOString()

  return [
    route('GET /notices', ({ query }) => {
      const limit = Math.trunc(Number(query.get('limit'))) || MOST
      const newest = notices.all().toReversed()
      return json({ notices: newest.slice(0, Math.max(1, limit)), unreadCount: unread().length })
    }),
    route('POST /notices/{id}/read', async ({ params: { id = '' } }) => {
      const notice = notices.get(id)
      if (!notice) return notFound('This notice')
      return json(await notices.put({ ...notice, readAt: notice.readAt ?? readNow() }))
    }),
    route('POST /notices/read-all', async () => {
      const readAt = readNow()
      await notices.putAll(unread().map((notice) => ({ ...notice, readAt })))
      return json({ status: 'ok', unreadCount: 0 })
    }),
  ]
}
