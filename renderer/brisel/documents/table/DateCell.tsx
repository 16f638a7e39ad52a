import { useRef, useState } from 'react'
import { normalizeDocDate } from '../../../../shared/documents/cells'
import { currentUiLocale, useTexts } from '../../../lib/i18n'
import { formatDocDate } from '../model/format-date'
import type { CellProps } from './StatusCell'
import './table.css'

export function DateCell({ value, editable, onChange }: Omit<CellProps, 'column'>) {
  const t = useTexts('docs')
  const [isOpen, setOpen] = useState(false)
  const isChanged = useRef(false)
  const date = normalizeDocDate(value)
  const shown = date ? formatDocDate(date) : value
  if (!editable) return <span className="doc-cell">{shown}</span>
  const name = shown ? t('table.dateValue', { value: shown }) : t('table.dateEmpty')
  if (!isOpen) {
    return (
      <button
        type="button"
        className="doc-cell doc-cell-button"
        aria-label={name}
        onClick={() => {
          isChanged.current = false
          setOpen(true)
        }}
      >
        {shown || <span className="doc-cell-none">—</span>}
      </button>
    )
  }
  return (
    <input
      ref={(input) => {
        if (input && document.activeElement !== input) input.focus()
      }}
      type="date"
      lang={currentUiLocale()}
      className="doc-cell-input"
      aria-label={name}
      defaultValue={date ?? ''}
      onChange={() => {
        isChanged.current = true
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault()
        if (event.key === 'Escape') isChanged.current = false
        event.currentTarget.blur()
      }}
      onBlur={(event) => {
        const chosen = event.currentTarget.value
        setOpen(false)
        if (isChanged.current && chosen !== (date ?? value)) onChange(chosen)
      }}
    />
  )
}
