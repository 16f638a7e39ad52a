/*
 * Sends a message with its files to one or both sides of a comparison. useSendTo does the
 * uploading and sending and keeps the error text; useFirstSend passes its message through such a
 * sendTo once both sides have a task. The first message stays in the firstSends store until it is
 * sent, so a page opened later can take it up. Which page may send it is settled by askedBy, which
 * holds the sessions of the page that tried last.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { getComposerDraft, setComposerDraft } from '../../../lib/drafts/composer-drafts'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { endAll } from '../../../lib/end-all'
import { useStore } from '../../../lib/store'
import { uploadAttachments } from '../../api/attachments'
import { trackComparisonFollowUpSent } from '../../lib/analytics/comparisons'
import type { SendTarget, Starting } from '../../lib/comparisons/block-state'
import { SIDE_LABELS, type BySide, type SideLabel } from '../../lib/comparisons/comparison'
import type { TurnsBySide } from '../../lib/comparisons/turns'
import { firstSends, forgetFirstSend, type FirstSend } from './first-sends'
import type { SideSession } from './side/session'

interface SendOptions {
  readonly files?: readonly File[]
  /** Asked once the files are there: another page may have taken it over. */
  readonly isWanted?: () => boolean
}

type SendTo = (text: string, sides: readonly SideLabel[], options?: SendOptions) => Promise<boolean>

async function upload({ state }: SideSession, files: readonly File[]): Promise<readonly string[]> {
  if (files.length === 0) return []
  const { task } = state.get()
  // Without a task both values are undefined, and the upload is still made.
  const place = { projectName: task?.projectName, sessionId: task?.id }
  return (await uploadAttachments(files, place)).flatMap(({ id }) => id || [])
}

/** Sends to one side or to both. Where a file can't be attached, nobody gets the message. */
export function useSendTo(comparisonId: string, sessions: BySide<SideSession>) {
  const t = useTexts('artifacts')
  const [error, setError] = useState('')
  const sendTo: SendTo = async (text, sides, { files = [], isWanted = () => true } = {}) => {
    setError('')
    try {
      const ids = new Map<SideLabel, readonly string[]>()
      // Each side gets its own upload, because the place depends on that side's task. All uploads
      // finish before the first send, so a failure on the second side leaves the first without a
      // message too.
      for (const side of sides) ids.set(side, await upload(sessions[side], files))
      if (!isWanted()) return false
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
    // The index is the longer side's number of turns before this message: with 3 turns in a and 2
    // in b it is 3. Nothing is tracked when sendTo answers false.
    if (await sendTo(text, sides)) trackComparisonFollowUpSent(comparisonId, target, turnIndex)
  }
  return { sendTo, followUp, error }
}

/** The page that asks both models. One that was left goes on, unless the comparison is opened again. */
const askedBy = new WeakMap<FirstSend, BySide<SideSession>>()

/** Asks both models what the comparison was made for, as soon as both are there. */
export function useFirstSend(comparisonId: string, sessions: BySide<SideSession>, sendTo: SendTo) {
  const firstSend = useStore(firstSends).find((one) => one.comparisonId === comparisonId)
  const [hasFailed, setHasFailed] = useState(false)
  // A ref, since both sides' changes can call send before a render, when a state value would still
  // be old.
  const isRunning = useRef(false)
  const send = async () => {
    const isThere = SIDE_LABELS.every((side) => sessions[side].state.get().task)
    if (!firstSend || !isThere || isRunning.current) return
    isRunning.current = true
    setHasFailed(false)
    askedBy.set(firstSend, sessions)
    const { text, files } = firstSend
    // Compared by identity: once another page has put its own sessions here, the earlier page's
    // sendTo answers false after its uploads.
    const isWanted = () => askedBy.get(firstSend) === sessions
    const isSent = await sendTo(text, SIDE_LABELS, { files, isWanted })
    isRunning.current = false
    if (!isSent) return setHasFailed(true)
    forgetFirstSend(firstSend)
    // The next comparison may be written there already.
    if (getComposerDraft('compare').trim() === text) setComposerDraft('compare', '')
  }
  // Changes of a side don't repeat a failed send; that takes retry, which calls send directly.
  const onChange = useEffectEvent(() => {
    if (!hasFailed) void send()
  })
  const isDue = firstSend !== undefined
  useEffect(() => {
    if (!isDue) return undefined
    return endAll(SIDE_LABELS.map((side) => sessions[side].state.subscribe(() => onChange())))
  }, [isDue, sessions])
  // Forgetting the message ends isDue and gives null. Waiting for the tasks already counts as
  // sending.
  const state: Starting | null = !isDue ? null : hasFailed ? 'firstFailed' : 'sending'
  return { state, retry: () => void send() }
}
