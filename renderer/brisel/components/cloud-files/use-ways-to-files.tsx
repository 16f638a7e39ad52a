import { useState } from 'react'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { Icon, type IconName, type MenuEntry } from '../../../ui'

/** By then the browser shows a page of the service, or never will. */
const OPENS_WITHIN_MS = 5000

interface Texts {
  readonly idle: string
  readonly busy: string
  readonly failed: string
}

/**
 * Entries of a menu that lead to files of other services, where those can be connected. Choosing there may take
 * minutes, and people close the page without a word: they can begin anew soon, which ends the attempt before.
 */
export function useWaysToFiles(onError: (reason: string) => void) {
  const [opening, setOpening] = useState<Texts | null>(null)
  const run = async (texts: Texts, add: () => Promise<unknown>) => {
    const end = () => setOpening((current) => (current === texts ? null : current))
    setOpening(texts)
    onError('')
    const timer = setTimeout(end, OPENS_WITHIN_MS)
    try {
      await add()
    } catch (error) {
      onError(messageOf(error, texts.failed))
    }
    clearTimeout(timer)
    end()
  }
  return (texts: Texts, icon: IconName, add: () => Promise<unknown>): MenuEntry => {
    const isOpening = opening?.idle === texts.idle
    if (!host.offers.connectors) return null
    return {
      label: isOpening ? texts.busy : texts.idle,
      icon: <Icon of={icon} size={14} />,
      disabled: isOpening,
      onClick: () => void run(texts, add),
    }
  }
}
