import { useState } from 'react'
import type { ComposerNotice } from './composer-notice'

interface Turned {
  readonly taskId: string | null
  readonly dismissed: ReadonlySet<string>
  /** What the person went on to, and among which notices. */
  readonly chosen?: { readonly key: string; readonly among: string }
}

interface NoticeRotation {
  /** The one that speaks. */
  readonly notice: ComposerNotice | undefined
  readonly furtherCount: number
  readonly showNext: () => void
  readonly dismiss: (key: string) => void
}

const NONE: ReadonlySet<string> = new Set()

/** One notice speaks at a time: the most pressing, unless the person goes on to another. */
export function useNoticeRotation(
  notices: readonly ComposerNotice[],
  taskId: string | null,
): NoticeRotation {
  const [held, setHeld] = useState<Turned>({ taskId, dismissed: NONE })
  const keys = notices.map(({ key }) => key)
  const turned = held.taskId === taskId ? held : { taskId, dismissed: NONE }
  // What comes up again later is news.
  const dismissed = new Set([...turned.dismissed].filter((key) => keys.includes(key)))
  if (turned !== held || dismissed.size < held.dismissed.size) setHeld({ ...turned, dismissed })

  const among = keys.join('\n')
  const visible = notices.filter(({ key }) => !dismissed.has(key))
  const chosen = turned.chosen?.among === among ? turned.chosen.key : undefined
  const at = Math.max(
    0,
    visible.findIndex(({ key }) => key === chosen),
  )
  return {
    notice: visible[at],
    furtherCount: Math.max(0, visible.length - 1),
    showNext: () => {
      const next = visible[(at + 1) % visible.length]
      if (next) setHeld({ taskId, dismissed, chosen: { key: next.key, among } })
    },
    dismiss: (key) => setHeld({ ...turned, dismissed: new Set([...dismissed, key]) }),
  }
}
