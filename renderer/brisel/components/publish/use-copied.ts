import { useEffect, useState } from 'react'
import { copyTextToClipboard } from '../markdown/clipboard'

const COPIED_MS = 1400

/** Copies a text, and says so for a moment. Nothing is said where the clipboard refused. */
export function useCopied(): readonly [boolean, (text: string) => Promise<boolean>] {
  const [isCopied, setIsCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setIsCopied(false), COPIED_MS)
    return () => clearTimeout(timer)
  }, [isCopied])
  const copy = async (text: string) => {
    const isDone = await copyTextToClipboard(text)
    setIsCopied(isDone)
    return isDone
  }
  return [isCopied, copy]
}
