/*
 * Draws a button with the count of unread notices and a menu that lists them. Opening the menu
 * asks the caller for the list; the notices, the count and the loading status come back as props,
 * and only the open state is kept here. Opening a notice and marking all as read are handed back
 * to the caller too.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, EmptyState, Icon, Menu, Spinner, type MenuEntry } from '../../../ui'
import type { Identified } from '../../lib/records'
import { relativeTimeAgo } from '../../lib/relative-time'
import { describeNotice, formatBadgeCount } from '../../lib/describe-notice'
import './notices.css'

export interface NoticesMenuProps {
  /** The server keeps notices. */
  readonly available: boolean
  readonly unreadCount?: number
  readonly notices?: readonly Identified[]
  readonly listStatus?: 'idle' | 'loading' | 'ready' | 'failed'
  readonly showList: () => void
  readonly openNotice: (notice: Identified) => void
  readonly markAllRead: () => void
}

/**
 * Other kinds of value give null, which leaves the time of the row empty.
 */
const timeText = (value: unknown): string | null =>
  typeof value === 'string' || typeof value === 'number' ? relativeTimeAgo(value) : null

/** The bell: what the server has to say, and what of it is new. */
export function NoticesMenu(props: NoticesMenuProps) {
  const { available, unreadCount = 0, notices = [], listStatus = 'idle' } = props
  const t = useTexts('shell')
  const [isOpen, setIsOpen] = useState(false)
  // Stands after the hooks, since React needs them called in the same order at every render.
  if (!available) return null
  // No notices before the list is ready means only that they are not known yet, so the empty title
  // has to wait.
  const isEmpty = notices.length === 0 && listStatus === 'ready'
  const rows = notices.map((notice): MenuEntry => {
    // A missing, null or empty readAt counts as unread.
    const isUnread = !notice['readAt']
    return {
      id: notice.id,
      icon: <span className="notice-dot" data-unread={isUnread || undefined} />,
      label: (
        <span className="notice" data-unread={isUnread || undefined}>
          {isUnread && <span className="unseen">{t('notices.unread')} </span>}
          {describeNotice(notice).line}
          <span className="notice-time">{timeText(notice['createdAt'])}</span>
        </span>
      ),
      onClick: () => props.openNotice(notice),
    }
  })
  // Added only when there are rows. The entry is disabled at a count of zero, and the menu stays
  // open after it so that the rows can be seen to change.
  const markAll: readonly MenuEntry[] = [
    { divider: true },
    {
      id: 'read-all',
      label: t('notices.markAllRead'),
      disabled: unreadCount === 0,
      keepOpen: true,
      onClick: props.markAllRead,
    },
  ]
  return (
    <Menu
      align="start"
      width={300}
      // Nothing in a menu is heard but its name and its rows.
      ariaLabel={t(isEmpty ? 'notices.emptyTitle' : 'notices.title')}
      tooltip={t('notices.title')}
      open={isOpen}
      onOpenChange={(open) => {
        setIsOpen(open)
        // Asked for at each opening, not at closing.
        if (open) props.showList()
      }}
      trigger={
        <Button
          variant="subtle"
          size="sm"
          icon
          className="notices-bell"
          aria-label={t('notices.ariaLabel', { count: unreadCount })}
          data-count={unreadCount > 0 ? formatBadgeCount(unreadCount) : undefined}
        >
          <Icon of="bell" />
        </Button>
      }
      items={[
        { heading: t('notices.title') },
        ...(notices.length > 0
          ? [...rows, ...markAll]
          : [{ id: 'none', heading: <NoNotices status={listStatus} /> }]),
      ]}
    />
  )
}

/**
 * Stands in for the rows only while there are none: notices already there stay listed even when
 * the status is loading or failed.
 */
function NoNotices({ status }: { readonly status: NonNullable<NoticesMenuProps['listStatus']> }) {
  const t = useTexts('shell')
  switch (status) {
    case 'failed':
      return t('notices.loadFailed')
    case 'ready':
      return (
        <EmptyState
          size="sm"
          icon={<Icon of="bell" />}
          title={t('notices.emptyTitle')}
          description={t('notices.emptyDescription')}
        />
      )
    // Idle shows the spinner too, as the list is asked for only when the menu opens.
    case 'idle':
    case 'loading':
      return <Spinner />
  }
}
