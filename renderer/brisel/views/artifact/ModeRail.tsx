import { useEffect, useState, type KeyboardEvent } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { IconButton, type IconName } from '../../../ui'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOpenThread } from '../../lib/comments/thread'
import { checkConversation } from '../../state/settle/open-conversation'
import { SIDE_PANEL_ID, useCanEditLive } from './layers'
import { useCloseToTask } from './leave'
import { useSession } from './session'

const STEPS: Readonly<Record<string, (at: number, count: number) => number>> = {
  ArrowDown: (at, count) => (at + 1) % count,
  ArrowUp: (at, count) => (at - 1 + count) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const at = buttons.findIndex((button) => button === document.activeElement)
  const next = buttons[STEPS[event.key]?.(at, buttons.length) ?? -1]
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** What can stand beside the artifact, and the way back to where it was made. */
export function ModeRail({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { layers } = useSession()
  const shown = useStore(layers.shown)
  const canEditLive = useCanEditLive()
  const openChat = <OpenChat artifact={artifact} />
  return (
    // Its buttons take the focus; the toolbar only moves it among them.
    // oxlint-disable-next-line jsx-a11y/interactive-supports-focus
    <div
      className="artifact-mode-rail"
      role="toolbar"
      aria-orientation="vertical"
      aria-label={t('rail.ariaLabel')}
      onKeyDown={moveFocus}
    >
      {canEditLive && (
        <RailButton
          of="edit"
          label={t('layers.source')}
          hint={t('rail.sourceHint')}
          isPressed={shown === 'source'}
          onSelect={() => layers.toggle('source')}
        />
      )}
      <ReviewButtons />
      <div className="artifact-mode-rail-actions">{openChat}</div>
    </div>
  )
}

/** What others say of it, and who looked at it once it was shared. */
function ReviewButtons() {
  const t = useTexts('artifacts')
  const { layers, review, publication } = useSession()
  const shown = useStore(layers.shown)
  const { threads } = useStore(review.comments.state)
  const { publishedUrl, accessMode } = useStore(publication.state)
  const count = threads.filter(isOpenThread).length
  return (
    <>
      <RailButton
        of="comment"
        label={count > 0 ? t('rail.commentsOpen', { count }) : t('layers.comments')}
        hint={t('rail.commentsHint')}
        count={count}
        isPressed={shown === 'comments'}
        onSelect={() => layers.toggle('comments')}
      />
      {publishedUrl !== '' && accessMode !== 'website' && (
        <RailButton
          of="chartColumn"
          label={t('layers.stats')}
          hint={t('rail.statsHint')}
          isPressed={shown === 'stats'}
          onSelect={() => layers.toggle('stats')}
        />
      )}
    </>
  )
}

interface RailButtonProps {
  readonly of: IconName
  readonly label: string
  readonly hint: string
  readonly isPressed?: boolean
  readonly isOff?: boolean
  /** How many wait there. */
  readonly count?: number
  readonly onSelect: () => void
}

function RailButton(props: RailButtonProps) {
  const { of, label, hint, isPressed, isOff = false, count, onSelect } = props
  return (
    <IconButton
      of={of}
      label={label}
      tooltip={`${label} · ${hint}`}
      tooltipSide="left"
      className="artifact-mode-rail-tab"
      data-count={count || undefined}
      aria-pressed={isPressed}
      aria-controls={isPressed ? SIDE_PANEL_ID : undefined}
      aria-disabled={isOff || undefined}
      onClick={isOff ? undefined : onSelect}
    />
  )
}

type Way = 'ok' | 'noOrigin' | 'deleted' | 'colleague' | 'unreachable'

const WAYS: Readonly<Record<string, Way>> = {
  ok: 'ok',
  not_found: 'deleted',
  forbidden: 'colleague',
}

/** Nothing where the chat that made it is the one behind. */
function OpenChat({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { opened } = useSession()
  const closeToTask = useCloseToTask()
  const origin = artifactOriginConversationId(artifact)
  const known: Way | null = artifact.receivedFrom ? 'colleague' : origin ? null : 'noOrigin'
  const [found, setFound] = useState<Way | null>(null)
  useEffect(() => {
    if (known !== null || origin === opened.taskId) return
    let isCurrent = true
    void checkConversation(origin)
      .catch(() => 'unavailable')
      .then((status) => isCurrent && setFound(WAYS[status] ?? 'unreachable'))
    return () => {
      isCurrent = false
    }
  }, [known, origin, opened.taskId])
  const way = known ?? found
  if (way === null || origin === opened.taskId) return null
  return (
    <RailButton
      of="chats"
      label={t('rail.openChat')}
      hint={t(way === 'ok' ? 'rail.openChatHint' : `rail.openChatUnavailable.${way}`)}
      isOff={way !== 'ok'}
      onSelect={() => closeToTask(origin)}
    />
  )
}
