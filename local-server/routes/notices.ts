import { basename, join } from 'node:path'
import type { SupportedLocale } from '../../shared/i18n/locales'
import { asText } from '../../shared/json'
import type { Collection, Item } from '../../node/collection'
import { namesIn } from '../../node/files'
import { json, notFound } from '../../node/http/replies'
import { route } from '../../node/http/router'
import { isSetAside } from '../../node/set-aside'
import { localeIn, noticeIn } from '../agent/texts/texts'
import type { Stores } from '../stores'

const MOST = 50

/** What happened while the person was elsewhere, such as how scheduled runs ended. The newest come first. */
export const noticeRoutes = ({ notices }: Stores) => {
  const unread = () => notices.all().filter(({ readAt }) => !readAt)
  const readNow = () => new Date().toISOString()

  return [
    route('GET /notices', (call) => {
      const locale = localeIn(call)
      const limit = Math.trunc(Number(call.query.get('limit'))) || MOST
      const newest = notices.all().toReversed().slice(0, Math.max(1, limit))
      const shown = newest.map((notice) => inWords(notice, locale))
      return json({ notices: shown, unreadCount: unread().length })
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

const DAMAGED = 'damaged_file'

/** Tells the person once of each file that was damaged. What is missing in a list says nothing by itself. */
export async function tellDamagedFiles(state: string, notices: Collection): Promise<void> {
  const coding = join(state, 'coding')
  const tasks = join(coding, 'tasks')
  const entered = join(state, 'page-content')
  const folders = [
    state,
    entered,
    coding,
    ...(await namesIn(tasks)).map((name) => join(tasks, name)),
  ]
  const found = await Promise.all(
    folders.map(async (folder) => (await namesIn(folder)).map((name) => join(folder, name))),
  )
  const news = found.flat().filter((path) => isSetAside(path) && !notices.get(basename(path)))
  const createdAt = new Date().toISOString()
  await notices.putAll(
    news.map((path) => ({
      id: basename(path),
      kind: DAMAGED,
      subject: path,
      createdAt,
      readAt: null,
    })),
  )
}

/** The page has words of its own for all others. */
const inWords = (notice: Item, locale: SupportedLocale): Item =>
  notice.kind === DAMAGED
    ? { ...notice, fallback: { summary: noticeIn(locale, 'damaged', [asText(notice.subject)]) } }
    : notice
