/** What the server has to tell of work that went on without the person: how scheduled runs ended. */
import { isRecord } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { createStore } from '../../../lib/store'
import { fetchNotices, markAllNoticesRead, markNoticeRead } from '../../api/notices'
import { describeNotice, noticeKindOf } from '../../lib/describe-notice'
import { textOf, type Identified } from '../../lib/records'
import { selectTask } from '../navigation'
import { closeNotice, notify } from '../store/notices'
import { selection } from '../store/selection'
import { reloadTasks } from '../data/refresh'

const MINUTE_MS = 60_000
/** What is older is found in the list, and interrupts nobody. */
const NEWS_MS = 5 * MINUTE_MS
const POLLED = 20

interface ServerNotices {
  /** Older servers keep none. */
  readonly available: boolean
  readonly unreadCount: number
  readonly notices: readonly Identified[]
  readonly listStatus: 'idle' | 'loading' | 'ready' | 'failed'
}
export const serverNotices = createStore<ServerNotices>({
  available: false,
  unreadCount: 0,
  notices: [],
  listStatus: 'idle',
})
const change = (changes: Partial<ServerNotices>): void =>
  serverNotices.set({ ...serverNotices.get(), ...changes })

const isUnread = (notice: Identified): boolean => !notice['readAt']

// --- The list -------------------------------------------------------------------------------

export async function showNotices(): Promise<void> {
  const keepsList = serverNotices.get().listStatus === 'ready'
  if (!keepsList) change({ listStatus: 'loading' })
  try {
    const answer = await fetchNotices()
    if (!answer) return change({ available: false, listStatus: 'idle' })
    for (const { id } of answer.notices) announced.add(id)
    change({ ...answer, available: true, listStatus: 'ready' })
  } catch {
    if (!keepsList) change({ listStatus: 'failed' })
  }
}

/** Marks notices as read here at once, and tells the server. */
function read(isRead: (notice: Identified) => boolean, unreadCount: number): void {
  const readAt = Date.now()
  const notices = serverNotices
    .get()
    .notices.map((notice) => (isRead(notice) && isUnread(notice) ? { ...notice, readAt } : notice))
  change({ notices, unreadCount: Math.max(0, unreadCount) })
}

export function readAllNotices(): void {
  read(() => true, 0)
  void markAllNoticesRead().catch(() => undefined)
}

/** Leads to the task that a notice is about. */
export async function openNotice(notice: Identified): Promise<void> {
  if (isUnread(notice)) {
    read(({ id }) => id === notice.id, serverNotices.get().unreadCount - 1)
    void markNoticeRead(notice.id).catch(() => undefined)
  }
  const id = conversationOf(notice)
  if (!id) return
  await reloadTasks()
  selectTask(id)
}

function conversationOf({ fallback, target }: Identified): string {
  const destination = isRecord(fallback) && isRecord(fallback.destination) && fallback.destination
  if (destination && textOf(destination.id)) {
    return destination.kind === 'conversation' ? textOf(destination.id) : ''
  }
  return isRecord(target) ? textOf(target.conversationId) : ''
}

// --- News -----------------------------------------------------------------------------------

const announced = new Set<string>()

function isNews(notice: Identified, since: number): boolean {
  const createdAt = Date.parse(textOf(notice['createdAt']))
  const isRecent = createdAt >= Math.max(since, Date.now() - NEWS_MS)
  return isRecent && isUnread(notice) && noticeKindOf(notice) !== null && !announced.has(notice.id)
}

/** By the system where the person has allowed that, as they may be elsewhere. */
function announce(notice: Identified): void {
  announced.add(notice.id)
  const { kind, title, body, line } = describeNotice(notice)
  const tag = `notice-${notice.id}`
  if (globalThis.Notification?.permission === 'granted') {
    const shown = new Notification(title, { body, tag })
    shown.addEventListener('click', () => {
      window.focus()
      void openNotice(notice)
      shown.close()
    })
    return
  }
  notify({
    id: tag,
    type: kind === 'succeeded' ? 'success' : 'danger',
    title: line,
    actionProps: {
      children: sharedTranslator('projects')('scheduleRunNotice.openAction'),
      onClick: () => {
        closeNotice(tag)
        void openNotice(notice)
      },
    },
  })
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchServerNotices(): () => void {
  const since = Date.now() - MINUTE_MS
  let isPolling = false
  const poll = async () => {
    if (isPolling) return
    isPolling = true
    const answer = await fetchNotices({ limit: POLLED }).catch(() => undefined)
    isPolling = false
    if (answer === undefined) return
    change({ available: answer !== null, unreadCount: answer?.unreadCount ?? 0 })
    for (const notice of answer?.notices ?? []) if (isNews(notice, since)) announce(notice)
  }
  const look = () => void poll()
  const timer = setInterval(look, MINUTE_MS)
  const endSelection = selection.subscribe(look)
  window.addEventListener('focus', look)
  look()
  return () => {
    clearInterval(timer)
    endSelection()
    window.removeEventListener('focus', look)
  }
}
