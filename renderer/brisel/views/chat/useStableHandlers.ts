import { useLayoutEffect, useMemo, useRef } from 'react'
import type { ChatHandlers } from '../../state/chat-props'

type Name = keyof ChatHandlers
/** Complete by its type: a handler that is missing here would never be called. */
const NAMES = Object.keys({
  onSend: 1,
  onSwitchToRuvAndResend: 1,
  onStop: 1,
  onPrefillComposer: 1,
  onLoadEarlierMessages: 1,
  onDeleteTurn: 1,
  onQuestionAnswered: 1,
  onSaveAskToApprove: 1,
  onPinTask: 1,
  onUnpinTask: 1,
  onRenameTask: 1,
  onDeleteTask: 1,
  onMoveTaskToProject: 1,
  onOpenProject: 1,
  onOpenProjectsList: 1,
  onOpenSettings: 1,
  onRemoveFromQueue: 1,
  onAddQueuedToTask: 1,
  onResendQueued: 1,
  onMoveAddonToQueue: 1,
} satisfies Record<Name, 1>) as readonly Name[]

type AnyHandler = (...given: readonly unknown[]) => unknown

/** Handlers that stay the same functions and call the newest ones, so that rows are not drawn anew. */
export function useStableHandlers(given: ChatHandlers): ChatHandlers {
  const latest = useRef(given)
  useLayoutEffect(() => {
    latest.current = given
  })
  const present = NAMES.filter((name) => given[name]).join()
  return useMemo(() => {
    const names = present.split(',') as readonly Name[]
    const entries = names.map((name): readonly [Name, AnyHandler] => [
      name,
      (...values) => (latest.current[name] as AnyHandler | undefined)?.(...values),
    ])
    return Object.fromEntries(entries)
  }, [present])
}
