import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { DocCode } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { mergeText } from '../../../lib/merge-text'
import { rewriteField } from '../../../lib/page/rewrite-field'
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

/** What is written in a listing. What others write there meanwhile goes in between. */
export function useCodeBuffer({ block, onOps, onTyping }: CodeWriting) {
  const { id, code } = block
  const area = useRef<HTMLTextAreaElement>(null)
  const [buffer, setBuffer] = useState(code)
  const [isDirty, setDirty] = useState(false)
  /** An input method's word would break if the text changed around it, and half of it is no text yet. */
  const [isComposing, setComposing] = useState(false)
  /** What was handed over last, or came from outside. */
  const known = useRef(code)
  const dirtyChanged = useDirtyFlag()
  const takeCode = useEffectEvent(() => {
    if (code === known.current) return
    const merged = mergeText(known.current, code, buffer)
    known.current = code
    if (merged === buffer) return
    if (area.current) rewriteField(area.current, merged)
    setBuffer(merged)
  })
  useLayoutEffect(() => {
    if (!isComposing) takeCode()
  }, [code, isComposing])
  const commit = () => {
    if (!isDirty) return
    setDirty(false)
    dirtyChanged(false)
    onTyping(null)
    known.current = buffer
    if (buffer !== code) void onOps([{ op: 'update', id, set: { code: buffer } }])
  }
  useUnmountFlush(commit)
  const commitLatest = useEffectEvent(commit)
  useEffect(() => {
    if (!isDirty || isComposing) return undefined
    const timer = setTimeout(() => commitLatest(), IDLE_MS)
    return () => clearTimeout(timer)
  }, [buffer, isDirty, isComposing])
  return {
    area,
    buffer,
    commit,
    composing: {
      onCompositionStart: () => setComposing(true),
      onCompositionEnd: () => setComposing(false),
    },
    change: (text: string) => {
      setBuffer(text)
      setDirty(true)
      dirtyChanged(true)
      onTyping(text)
    },
  }
}
