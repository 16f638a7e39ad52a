/** Who may duplicate an app, as far as its open dialog knows, and how that changes. */
import { useState } from 'react'
import { isRecord, textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { refusalStatus } from '../../../api/core'
import { fetchLiveAppShares, shareLiveApp, withdrawLiveAppShare } from '../../../api/live-apps'
import {
  EVERYONE_RECIPIENT,
  liveAppShareWho,
  type LiveAppShare,
} from '../../../lib/artifacts/live-apps'
import { useLoad } from '../../common/use-load'

export interface SharedAppRef {
  readonly projectId: string
  readonly slug: string
  readonly title: string
}

export function useAppShares({ projectId, slug }: SharedAppRef) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const known = useLoad(`${projectId} ${slug}`, '', () => fetchLiveAppShares({ projectId, slug }))
  const shares = known.value ?? []
  const [isAllowing, setIsAllowing] = useState(false)
  const [stopping, setStopping] = useState('')
  const [error, setError] = useState('')
  const [said, setSaid] = useState('')
  /** Whom it was opened to in the end. */
  const [allowed, setAllowed] = useState('')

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
      known.replace(shares.filter(({ shareId }) => shareId !== share.shareId))
      setSaid(t('liveAppShare.stopped', { who: liveAppShareWho(share) }))
    } catch (failure) {
      setError(messageOf(failure, t('liveAppShare.stopFailed')))
    } finally {
      setStopping('')
    }
  }

  return {
    shares,
    isUnread: known.error !== undefined,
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
