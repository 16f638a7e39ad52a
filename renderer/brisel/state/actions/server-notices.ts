/** What the server has to tell of work that went on without the person: how scheduled runs ended. */
import { isRecord, textOf } from '../../../../shared/json'
import {
  notificationPermission,
  showDesktopNotification,
} from '../../../lib/page/desktop-notifications'
import { sharedTranslator } from '../../../lib/i18n'
import { endAll } from '../../../lib/end-all'
import { onEvent } from '../../../lib/page/on-event'
import { changerOf, createStore } from '../../../lib/store'
import { fetchNotices, markAllNoticesRead, markNoticeRead } from '../../api/notices'
import { describeNotice, noticeKindOf } from '../../lib/describe-notice'
import { type Identified } from '../../lib/records'
import { scheduleState } from '../../lib/schedules/status'
import { reloadTasks } from '../data/refresh'
import { reloadSchedules, schedules } from '../data/schedules'
import { openSchedule } from '../navigation'
import { closeToast, notify } from '../store/toasts'
import { selection } from '../store/selection'

const MINUTE_MS = 60_000
/** What is older is found in the list, and interrupts nobody. */
const NEWS_MS = 5 * MINUTE_MS
/**
 * The limit for each poll. `showNotices` fetches without one.
 */
const POLLED = 20

interface ServerNotices {
  /** Older servers keep none. */
  readonly available: boolean
  readonly unreadCount: number
  /**
   * Filled by `showNotices`. A poll renews the count and leaves this list as it is.
   */
  readonly notices: readonly Identified[]
  readonly listStatus: 'idle' | 'loading' | 'ready' | 'failed'
}
export const serverNotices = createStore<ServerNotices>({
  available: false,
  unreadCount: 0,
  notices: [],
  listStatus: 'idle',
})
const change = changerOf(serverNotices)

const isUnread = (notice: Identified): boolean => !notice['readAt']

// --- The list -------------------------------------------------------------------------------

export async function showNotices(): Promise<void> {
  // A list that is ready stays in view during a reload and also when that fails. 'loading' and
  // 'failed' are only for when there is none to keep.
  const keepsList = serverNotices.get().listStatus === 'ready'
  if (!keepsList) change({ listStatus: 'loading' })
  try {
    const answer = await fetchNotices()
    if (!answer) return change({ available: false, listStatus: 'idle' })
    // What the list has shown is no news any more, so a later poll does not interrupt with it.
    for (const { id } of answer.notices) announced.add(id)
    change({ ...answer, available: true, listStatus: 'ready' })
  } catch {
    if (!keepsList) change({ listStatus: 'failed' })
  }
}

/** Marks notices as read here at once, and tells the server. */
function read(isRead: (notice: Identified) => boolean, unreadCount: number): void {
  // One time for the whole call. Notices that were read before keep the time they have.
  const readAt = Date.now()
  const notices = serverNotices
    .get()
    .notices.map((notice) => (isRead(notice) && isUnread(notice) ? { ...notice, readAt } : notice))
  // Opening an unread notice while the count is 0 would give -1, which is held at 0.
  change({ notices, unreadCount: Math.max(0, unreadCount) })
}

export function readAllNotices(): void {
  read(() => true, 0)
  void markAllNoticesRead().catch(() => undefined)
}

/** Leads to what a notice is about: the task of a run, or else its schedule. */
export async function openNotice(notice: Identified): Promise<void> {
  if (isUnread(notice)) {
    // A notice that came by a poll may not be in the list. Then no entry changes and only the
    // count falls.
    read(({ id }) => id === notice.id, serverNotices.get().unreadCount - 1)
    void markNoticeRead(notice.id).catch(() => undefined)
  }
  const { taskId, scheduleId } = placeOf(notice)
  if (taskId) await (await import('../schedules/runs')).openRunTask(taskId)
  else if (scheduleId) openSchedule(scheduleId)
}

/**
 * The destination in `fallback` goes first, if it has an id and one of the two kinds. Otherwise
 * the ids in `target` count. With neither the result is empty, and `openNotice` leads nowhere.
 */
function placeOf({ fallback, target }: Identified) {
  const destination = isRecord(fallback) && isRecord(fallback.destination) && fallback.destination
  const id = destination && textOf(destination.id)
  if (id && destination.kind === 'conversation') return { taskId: id }
  if (id && destination.kind === 'schedule') return { scheduleId: id }
  if (!isRecord(target)) return {}
  return { taskId: textOf(target.conversationId), scheduleId: textOf(target.scheduleId) }
}

// --- News -----------------------------------------------------------------------------------

const announced = new Set<string>()

function isNews(notice: Identified, since: number): boolean {
  // A missing or unreadable time parses to NaN, which fails the comparison below, so such a notice
  // is never news.
  const createdAt = Date.parse(textOf(notice['createdAt']))
  // The later bound holds. With `since` at 11:59, a poll at 12:03 still takes what is from 11:59
  // on, although five minutes back is 11:58. At 12:10 the bound is 12:05.
  const isRecent = createdAt >= Math.max(since, Date.now() - NEWS_MS)
  return isRecent && isUnread(notice) && noticeKindOf(notice) !== null && !announced.has(notice.id)
}

/** By the system where the person has allowed that, as they may be elsewhere. */
async function announce(news: readonly Identified[]): Promise<void> {
  // Noted before the first wait, since the next poll can begin while this one still reloads and
  // would otherwise announce the same notices again.
  for (const { id } of news) announced.add(id)
  // What came of a run is also told on the screens that list it.
  await Promise.all([reloadSchedules(), reloadTasks()]).catch(() => undefined)
  const isBySystem = notificationPermission() === 'granted'
  for (const notice of news) {
    if (!isBySystem) showToast(notice)
    // That the schedule was paused is told by itself, and says more.
    else if (!isOfAutoPaused(notice)) showBySystem(notice)
  }
}

/**
 * Relies on the reload in `announce`: the pause has to be in the schedules already when this
 * looks. A schedule that is not found counts as not paused.
 */
function isOfAutoPaused(notice: Identified): boolean {
  const { scheduleId } = placeOf(notice)
  const schedule = schedules.get().find(({ id }) => id === scheduleId)
  const hasFailed = noticeKindOf(notice) !== 'succeeded'
  return hasFailed && schedule !== undefined && scheduleState(schedule) === 'auto_paused'
}

const tagOf = ({ id }: Identified): string => `notice-${id}`

function showBySystem(notice: Identified): void {
  const { title, body } = describeNotice(notice)
  const onOpen = () => void openNotice(notice)
  showDesktopNotification({ title, body, tag: tagOf(notice), onOpen })
}

function showToast(notice: Identified): void {
  const { kind, line } = describeNotice(notice)
  // The toast needs an id known beforehand, so that its own button can close it.
  const id = tagOf(notice)
  notify({
    id,
    type: kind === 'succeeded' ? 'success' : 'danger',
    title: line,
    actionProps: {
      children: sharedTranslator('projects')('scheduleRunNotice.openAction'),
      onClick: () => {
        closeToast(id)
        void openNotice(notice)
      },
    },
  })
}

/** Begins when the App mounts. Gives back how to end it. */
export function watchServerNotices(): () => void {
  // Reaches back one minute, so a run that ended just before the App mounted is still told.
  const since = Date.now() - MINUTE_MS
  let isPolling = false
  const poll = async () => {
    // The timer, each change of the selection and the window's focus all call this. What comes
    // during a request is dropped, not queued.
    if (isPolling) return
    isPolling = true
    const answer = await fetchNotices({ limit: POLLED }).catch(() => undefined)
    // Reached after a failure as well, because the `catch` above turns it into `undefined`.
    // Otherwise one failed request would end all polling.
    isPolling = false
    // `undefined` is a failed request and leaves the state alone, whereas `null` is an answer and
    // marks notices as not available.
    if (answer === undefined) return
    change({ available: answer !== null, unreadCount: answer?.unreadCount ?? 0 })
    const news = answer?.notices.filter((notice) => isNews(notice, since)) ?? []
    if (news.length > 0) await announce(news)
  }
  const look = () => void poll()
  const timer = setInterval(look, MINUTE_MS)
  // The interval first fires after a minute, so the first look is made here.
  look()
  return endAll([
    () => clearInterval(timer),
    selection.subscribe(look),
    onEvent(window, 'focus', look),
  ])
}
