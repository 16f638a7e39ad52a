/*
 * Offers a rail button that leads to the conversation an artifact came from. What the artifact
 * itself tells is used first; only when that settles nothing is the conversation checked. The
 * result picks the hint and decides whether the button can be pressed.
 */
import { useTexts } from '../../../lib/i18n'
import { artifactOriginConversationId } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { checkConversation } from '../../state/settle/open-conversation'
import { RailButton } from './ModeRail'
import { useLoad } from './use-load'

type Way = 'ok' | 'noOrigin' | 'deleted' | 'colleague' | 'unreachable'

/**
 * An answer that is not listed, such as the 'unavailable' given when the check fails, ends as
 * 'unreachable'.
 */
const WAYS: Readonly<Record<string, Way>> = {
  ok: 'ok',
  not_found: 'deleted',
  forbidden: 'colleague',
}

interface OpenChatButtonProps {
  readonly artifact: ArtifactRecord
  /** The task behind it, if there is one. */
  readonly shownTaskId: string | null
  readonly onOpen: (taskId: string) => void
}

/** The way to the chat that made it. Nothing where that is the one behind. */
export function OpenChatButton({ artifact, shownTaskId, onOpen }: OpenChatButtonProps) {
  const t = useTexts('artifacts')
  const origin = artifactOriginConversationId(artifact)
  // Being received from somebody outranks the origin: such an artifact counts as 'colleague'
  // without a check. Null means that the check has to tell.
  const known: Way | null = artifact.receivedFrom ? 'colleague' : origin ? null : 'noOrigin'
  const isAsked = known === null && origin !== shownTaskId
  const { value: found } = useLoad(isAsked ? origin : null, '', () =>
    checkConversation(origin).catch(() => 'unavailable'),
  )
  // Null while the answer is still out, so no button shows until its state is known.
  const way = known ?? (found === undefined ? null : (WAYS[found] ?? 'unreachable'))
  if (way === null || origin === shownTaskId) return null
  return (
    <RailButton
      of="chats"
      label={t('rail.openChat')}
      hint={t(way === 'ok' ? 'rail.openChatHint' : `rail.openChatUnavailable.${way}`)}
      isOff={way !== 'ok'}
      onSelect={() => onOpen(origin)}
    />
  )
}
