import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { normalizeBrowserUrl } from '../../lib/browser/typed-url'
import { searchRequest } from '../../lib/turn/browser-words'
import { agentLabel } from '../../state/store/server'
import { addressEntered } from './address-focus'

/** What an empty browser can do with what is typed into it. */
export interface BlankActions {
  /** Asks the agent. */
  readonly send?: (text: string) => void
  /** The agent is at work. */
  readonly isRunning?: boolean
  /** @throws an error whose message is fit to show */
  readonly open?: (url: string) => Promise<void>
}

export interface BlankInput {
  /** What goes on. Empty when nothing does. */
  readonly busy: string
  readonly error: string
  readonly isUsable: boolean
  readonly go: (text: string) => void
}

/** A page that hasn't shown by then won't soon. */
const SLOW_MS = 20_000

interface Surroundings {
  /** The person has not switched the browser off for the task. */
  readonly isOn?: boolean
  /** A page shows, and whatever was waited for is over. */
  readonly hasPage?: boolean
}

/** An address opens, everything else is for the agent to look up. */
export function useBlankInput(
  actions: BlankActions,
  { isOn = true, hasPage = false }: Surroundings = {},
): BlankInput {
  const { send, open, isRunning = false } = actions
  const t = useTexts('chat')
  const agent = useStore(agentLabel)
  const [busy, setBusy] = useState('')
  const [error, setError] = useState('')
  const [isAsked, setIsAsked] = useState(false)
  const [wasRunning, setWasRunning] = useState(isRunning)
  if (wasRunning !== isRunning) {
    setWasRunning(isRunning)
    // It had no need of the browser after all.
    if (!isRunning && isAsked) {
      setIsAsked(false)
      setBusy('')
    }
  }
  /** An address was entered, and its page has yet to show. */
  const [isComing, setIsComing] = useState(false)
  const latest = useRef('')
  const end = (reason: string) => {
    setBusy('')
    setError(reason)
    setIsComing(false)
  }
  if (hasPage && (error || (busy && (isComing || isAsked)))) end('')
  const tellSlow = useEffectEvent(() => end(t('browser.blank.slow')))
  useEffect(() => {
    if (!isComing) return
    const timer = setTimeout(tellSlow, SLOW_MS)
    return () => clearTimeout(timer)
  }, [isComing])
  const isUsable = isOn && Boolean(send || open)

  const openAddress = async (url: string, opener: (url: string) => Promise<void>) => {
    setBusy(t('browser.blank.openingUrl', { url }))
    setIsComing(true)
    latest.current = url
    addressEntered()
    try {
      await opener(url)
    } catch (failure) {
      // By now another address may be on its way.
      if (latest.current === url) end(messageOf(failure, t('browser.blank.couldNotOpen')))
    }
  }
  const go = (typed: string) => {
    const text = typed.trim()
    if (!isUsable || text === '' || busy) return
    setError('')
    const url = normalizeBrowserUrl(text)
    if (url && open) void openAddress(url, open)
    else if (send) {
      send(searchRequest(text))
      setIsAsked(true)
      setBusy(t('browser.blank.agentOpening', { agent }))
    }
  }
  return { busy, error, isUsable, go }
}
