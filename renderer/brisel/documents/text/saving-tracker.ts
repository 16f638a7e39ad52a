import { createContext, useCallback, useContext, useEffect, useId, useState } from 'react'

type PendingChange = (field: string, isPending: boolean) => void

/** Hears of every field whose text is no change of the document yet. */
export const SavingTrackerContext = createContext<PendingChange | null>(null)

/** Tells the tracker around it while a field holds something that was not handed over. */
export function useDirtyFlag(): (isDirty: boolean) => void {
  const id = useId()
  const onPendingChange = useContext(SavingTrackerContext)
  useEffect(() => () => onPendingChange?.(id, false), [id, onPendingChange])
  return useCallback((isDirty) => onPendingChange?.(id, isDirty), [id, onPendingChange])
}

/** Whether anything waits to be saved, what is still being typed included. */
export function useSavingTracker(isSaving: boolean): {
  readonly saving: boolean
  readonly onPendingChange: PendingChange
} {
  const [pending, setPending] = useState<ReadonlySet<string>>(new Set())
  const onPendingChange = useCallback<PendingChange>((field, isPending) => {
    setPending((before) => {
      if (before.has(field) === isPending) return before
      return new Set(isPending ? [...before, field] : [...before].filter((one) => one !== field))
    })
  }, [])
  return { saving: isSaving || pending.size > 0, onPendingChange }
}
