import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { setComposerDraft } from '../../../lib/drafts/composer-drafts'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { endAll } from '../../../lib/end-all'
import { uploadAttachments } from '../../api/attachments'
import { trackComparisonFollowUpSent } from '../../lib/analytics/comparisons'
import type { SendTarget, Starting } from '../../lib/comparisons/block-state'
import { SIDE_LABELS, type BySide, type SideLabel } from '../../lib/comparisons/comparison'
import type { TurnsBySide } from '../../lib/comparisons/turns'
import type { SideSession } from './side/session'

type SendTo = (
  text: string,
  sides: readonly SideLabel[],
  files?: readonly File[],
) => Promise<boolean>

async function upload({ state }: SideSession, files: readonly File[]): Promise<readonly string[]> {
  if (files.length === 0) return []
  const { task } = state.get()
  const place = { projectName: task?.projectName, sessionId: task?.id }
  return (await uploadAttachments(files, place)).flatMap(({ id }) => id || [])
}

/** Sends to one side or to both. Where a file can't be attached, nobody gets the message. */
export function useSendTo(comparisonId: string, sessions: BySide<SideSession>) {
  const t = useTexts('artifacts')
  const [error, setError] = useState('')
  const sendTo: SendTo = async (text, sides, files = []) => {
    setError('')
    try {
      const ids = new Map<SideLabel, readonly string[]>()
      for (const side of sides) ids.set(side, await upload(sessions[side], files))
      for (const side of sides) sessions[side].send(text, ids.get(side))
      return true
    } catch (failure) {
      setError(messageOf(failure, t('compare.attachFailed')))
      return false
    }
  }
  const followUp = async (
    text: string,
    target: SendTarget,
    sides: readonly SideLabel[],
    { a, b }: TurnsBySide,
  ) => {
    const turnIndex = Math.max(a.length, b.length)
    if (await sendTo(text, sides)) trackComparisonFollowUpSent(comparisonId, target, turnIndex)
  }
  return { sendTo, followUp, error }
}

/** What both models are to be asked first. */
export interface FirstSend {
  readonly text: string
  readonly files: readonly File[]
}

export interface FirstSending {
  /** Null once it is done. */
  readonly firstSend: FirstSend | null
  readonly onFirstSendDone: () => void
}

/** Asks both models what the comparison was made for, as soon as both are there. */
export function useFirstSend(
  { firstSend, onFirstSendDone }: FirstSending,
  sessions: BySide<SideSession>,
  sendTo: SendTo,
) {
  const [hasFailed, setHasFailed] = useState(false)
  const isRunning = useRef(false)
  const send = async () => {
    const isThere = SIDE_LABELS.every((side) => sessions[side].state.get().task)
    if (!firstSend || !isThere || isRunning.current) return
    isRunning.current = true
    setHasFailed(false)
    const isSent = await sendTo(firstSend.text, SIDE_LABELS, firstSend.files)
    isRunning.current = false
    if (!isSent) return setHasFailed(true)
    setComposerDraft('compare', '')
    onFirstSendDone()
  }
  const onChange = useEffectEvent(() => {
    if (!hasFailed) void send()
  })
  const isDue = firstSend !== null
  useEffect(() => {
    if (!isDue) return undefined
    return endAll(SIDE_LABELS.map((side) => sessions[side].state.subscribe(() => onChange())))
  }, [isDue, sessions])
  const state: Starting | null = hasFailed ? 'firstFailed' : firstSend ? 'sending' : null
  return { state, retry: () => void send() }
}
