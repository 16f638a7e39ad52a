import { useEffect, useEffectEvent, useState } from 'react'
import type { DocCode } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useDirtyFlag } from '../text/saving-tracker'
import { useUnmountFlush } from '../text/unsaved-fields'

/** After so long without a key, what was written becomes a change of the document. */
const IDLE_MS = 450

export interface CodeWriting {
  readonly block: DocCode
  readonly onOps: (ops: readonly DocOp[]) => unknown
  /** What stands in the field and is no change yet; null once it is. */
  readonly onTyping: (code: string | null) => void
}

/** What is written in a listing. Until it is a change, it wins over what others write there. */
export function useCodeBuffer({ block, onOps, onTyping }: CodeWriting) {
  const { id, code } = block
  const [buffer, setBuffer] = useState(code)
  const [known, setKnown] = useState(code)
  const [isDirty, setDirty] = useState(false)
  const dirtyChanged = useDirtyFlag()
  if (code !== known) {
    setKnown(code)
    if (!isDirty) setBuffer(code)
  }
  const commit = () => {
    if (!isDirty) return
    setDirty(false)
    dirtyChanged(false)
    onTyping(null)
    if (buffer !== code) void onOps([{ op: 'update', id, set: { code: buffer } }])
  }
  useUnmountFlush(commit)
  const commitLatest = useEffectEvent(commit)
  useEffect(() => {
    if (!isDirty) return undefined
    const timer = setTimeout(() => commitLatest(), IDLE_MS)
    return () => clearTimeout(timer)
  }, [buffer, isDirty])
  return {
    buffer,
    commit,
    change: (text: string) => {
      setBuffer(text)
      setDirty(true)
      dirtyChanged(true)
      onTyping(text)
    },
  }
}
