import { useEffect, useRef, useState, type KeyboardEvent } from 'react'
import { mergeText } from '../../../lib/merge-text'
import { Input } from '../../../ui'

interface RenameFieldProps {
  readonly name: string
  readonly label: string
  readonly className?: string
  /** With what was typed, or null when it stays as it was. After a key, the focus is free to go on. */
  readonly onDone: (name: string | null, isByKey: boolean) => void
}

const wordsOf = (text: string): readonly string[] => text.match(/[\p{L}\p{N}]+/gu) ?? []

/** Who adds to a name adds to the one that others gave it meanwhile. Who writes a new one means that alone. */
const onto = (now: string, from: string, typed: string): string =>
  wordsOf(from).some((word) => wordsOf(typed).includes(word)) ? mergeText(from, now, typed) : typed

/** Stands in the place of a name. Enter and leaving it rename, Escape goes back. */
export function RenameField({ name, label, className, onDone }: RenameFieldProps) {
  const [from] = useState(name)
  const [text, setText] = useState(name)
  const field = useRef<HTMLInputElement>(null)
  // The menu that asked for this gives the focus back first.
  useEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.select())
    return () => cancelAnimationFrame(frame)
  }, [])
  // A key closes the field, which then loses the focus: that must not rename again.
  const isDone = useRef(false)
  const close = (isCommitted: boolean, isByKey = false) => {
    if (isDone.current) return
    isDone.current = true
    const next = isCommitted && text.trim() !== from.trim() ? onto(name, from, text.trim()) : ''
    onDone(next !== '' && next !== name.trim() ? next : null, isByKey)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation()
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // The key would go on to press what gets the focus now.
    event.preventDefault()
    close(event.key === 'Enter', true)
  }
  return (
    <Input
      ref={field}
      size="sm"
      className={className}
      aria-label={label}
      spellCheck={false}
      autoCapitalize="off"
      autoCorrect="off"
      value={text}
      onChange={setText}
      onKeyDown={onKeyDown}
      onBlur={() => close(true)}
    />
  )
}
