import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { ModeRailBar, RailButton } from '../../components/common/ModeRail'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isOpenThread } from '../../lib/comments/thread'
import { checkConversation } from '../../state/settle/open-conversation'
import { useCanEditLive } from './layers'
import { useCloseToTask } from './leave'
import { useSession } from './session'

/** What can stand beside the artifact, and the way back to where it was made. */
export function ModeRail({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { layers } = useSession()
  const shown = useStore(layers.shown)
  const canEditLive = useCanEditLive()
  const openChat = <OpenChat artifact={artifact} />
  return (
    <ModeRailBar>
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
    </ModeRailBar>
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
