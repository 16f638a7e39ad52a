import { useState } from 'react'
import type { DocColumn, StatusTone } from '../../../../shared/documents/document'
import { useTexts } from '../../../lib/i18n'
import { Icon, isComposing, type MenuEntry } from '../../../ui'
import { MenuButton } from './MenuButton'
import { statusSuggestionsFor, toneOf } from './status-suggestions'
import './table.css'

export interface CellProps {
  readonly value: string
  readonly column: DocColumn
  readonly editable: boolean
  readonly onChange: (value: string) => void
}

const Chip = ({ name, tone }: { readonly name: string; readonly tone: StatusTone }) => (
  <span className={`doc-status doc-tone--${tone}`}>{name}</span>
)

/** Writes a value that nobody offered yet. */
function NewValue({
  column,
  value,
  onChange,
  onDone,
}: CellProps & { readonly onDone: () => void }) {
  const t = useTexts('docs')
  const [text, setText] = useState('')
  return (
    <input
      ref={(input) => {
        if (input && document.activeElement !== input) input.focus()
      }}
      className="doc-cell-input"
      aria-label={t('table.newValue', { column: column.name })}
      placeholder={column.name}
      value={text}
      onChange={(event) => setText(event.target.value)}
      onKeyDown={(event) => {
        if (isComposing(event)) return
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key !== 'Escape') return
        event.preventDefault()
        onDone()
      }}
      onBlur={() => {
        const typed = text.trim()
        if (typed !== '' && typed !== value) onChange(typed)
        onDone()
      }}
    />
  )
}

export function StatusCell(props: CellProps) {
  const { value, column, editable, onChange } = props
  const t = useTexts('docs')
  const [isWriting, setWriting] = useState(false)
  const { name, options = [] } = column
  const known = options.find((option) => option.name.toLowerCase() === value.toLowerCase())
  const chip = value ? (
    <Chip name={value} tone={toneOf(value, known?.tone)} />
  ) : (
    <span className="doc-cell-none">—</span>
  )
  if (!editable) return <span className="doc-cell">{chip}</span>
  if (isWriting) return <NewValue {...props} onDone={() => setWriting(false)} />
  const choice = (word: string, tone: StatusTone, isChosen: boolean): MenuEntry => ({
    key: word,
    label: <Chip name={word} tone={tone} />,
    hint: isChosen && <Icon of="check" size={14} />,
    role: 'menuitemradio',
    aria: { 'aria-checked': isChosen },
    onClick: () => onChange(word),
  })
  return (
    <MenuButton
      className="doc-cell doc-cell-button"
      label={
        value
          ? t('table.cellValue', { column: name, value })
          : t('table.cellEmpty', { column: name })
      }
      menuLabel={t('table.setValue', { column: name })}
      items={() => [
        ...options.map(({ name: word, tone }) => choice(word, toneOf(word, tone), word === value)),
        ...statusSuggestionsFor(column).map((word) => choice(word, toneOf(word), false)),
        { divider: true },
        // The menu gives the focus back first.
        {
          key: 'other',
          label: t('table.other'),
          onClick: () => setTimeout(() => setWriting(true), 40),
        },
        value !== '' && { key: 'clear', label: t('table.clear'), onClick: () => onChange('') },
      ]}
    >
      {chip}
    </MenuButton>
  )
}
