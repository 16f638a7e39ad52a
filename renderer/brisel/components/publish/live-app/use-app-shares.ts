/** Who may duplicate an app, as far as its open dialog knows, and how that changes. */
import { useEffect, useState } from 'react'
import { isRecord, textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { onAnswer } from '../../../../lib/on-answer'
import { refusalStatus } from '../../../api/core'
import { fetchLiveAppShares, shareLiveApp, withdrawLiveAppShare } from '../../../api/live-apps'
import {
  EVERYONE_RECIPIENT,
  liveAppShareWho,
  type LiveAppShare,
} from '../../../lib/artifacts/live-apps'

export interface SharedAppRef {
  readonly projectId: string
  readonly slug: string
  readonly title: string
}

export function useAppShares({ projectId, slug }: SharedAppRef) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const [shares, setShares] = useState<readonly LiveAppShare[]>([])
  const [isUnread, setIsUnread] = useState(false)
  const [isAllowing, setIsAllowing] = useState(false)
  const [stopping, setStopping] = useState('')
  const [error, setError] = useState('')
  const [said, setSaid] = useState('')
  /** Whom it was opened to in the end. */
  const [allowed, setAllowed] = useState('')

  useEffect(
    () => onAnswer(fetchLiveAppShares({ projectId, slug }), setShares, () => setIsUnread(true)),
    [projectId, slug],
  )

  /** @param recipient an address, or everybody */
  const allow = async (recipient: string) => {
    const everyone = recipient === EVERYONE_RECIPIENT
    setIsAllowing(true)
    setError('')
    try {
      const answer = await shareLiveApp({
        projectId,
        slug,
        ...(everyone ? { everyone } : { email: recipient }),
      })
      const named = isRecord(answer) ? textOf(answer['email']) : ''
      setAllowed(everyone ? p('messages.liveAppSharing.everyoneLabel') : named || recipient)
    } catch (failure) {
      setError(messageOf(failure, t('liveAppShare.shareFailed')))
    } finally {
      setIsAllowing(false)
    }
  }

  const stop = async (share: LiveAppShare): Promise<void> => {
    setStopping(share.shareId)
    setError('')
    setSaid('')
    try {
      await withdrawLiveAppShare(share.shareId).catch((failure: unknown) => {
        if (refusalStatus(failure) !== 404) throw failure
      })
      setShares((all) => all.filter(({ shareId }) => shareId !== share.shareId))
      setSaid(t('liveAppShare.stopped', { who: liveAppShareWho(share) }))
    } catch (failure) {
      setError(messageOf(failure, t('liveAppShare.stopFailed')))
    } finally {
      setStopping('')
    }
  }

  return {
    shares,
    isUnread,
    isAllowing,
    stopping,
    isLocked: isAllowing || stopping !== '',
    error,
    clearError: () => setError(''),
    said,
    allowed,
    allow,
    stop,
  }
}

export type AppShares = ReturnType<typeof useAppShares>
