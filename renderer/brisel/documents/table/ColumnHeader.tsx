import { AlignLeft, ArrowDownAZ, ArrowUpAZ, CircleDot } from 'lucide-react'
import {
  columnKind,
  columnKinds,
  columnRules,
  type ColumnKind,
} from '../../../../shared/documents/column-kinds'
import type { DocColumn, DocTable } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { saidOf } from '../../lib/records'
import { cx, Icon, isComposing, type IconProps, type MenuEntry } from '../../../ui'
import { DocEditable } from '../text/DocEditable'
import { MenuButton } from './MenuButton'
import './table.css'

const COLUMN_KIND_ICONS: Readonly<Record<ColumnKind, IconProps['of']>> = {
  text: AlignLeft,
  number: 'hash',
  status: CircleDot,
  date: 'calendar',
}

interface ColumnHeaderProps {
  readonly table: DocTable
  readonly column: DocColumn
  /** Its place, from 0. */
  readonly index: number
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
  /** Goes on in the first row. Answers whether there is one. */
  readonly onEnter: (column: number) => boolean
}

export function ColumnHeader(props: ColumnHeaderProps) {
  const { table, column, index, editable, onOps, onEnter } = props
  const t = useTexts('docs')
  const { id: col, name, kind } = column
  const place = { table: table.id, col }
  const change = (set: { name: string } | { kind: ColumnKind }) =>
    void onOps([{ op: 'update_column', ...place, ...set }])
  const insertAt = (position: number) =>
    void onOps([{ op: 'add_column', table: table.id, name: saidOf('Column'), index: position }])

  const items = (): readonly MenuEntry[] => [
    { heading: t('table.type') },
    ...columnKinds.map((one) => ({
      key: one,
      label: t(`table.kind.${one}`),
      icon: <Icon of={COLUMN_KIND_ICONS[one]} size={14} />,
      hint: one === kind && <Icon of="check" size={14} />,
      role: 'menuitemradio' as const,
      aria: { 'aria-checked': one === kind },
      onClick: () => change({ kind: one }),
    })),
    { divider: true },
    {
      label: t('table.sortAsc'),
      icon: <Icon of={ArrowDownAZ} size={14} />,
      onClick: () => void onOps([{ op: 'sort_rows', ...place }]),
    },
    {
      label: t('table.sortDesc'),
      icon: <Icon of={ArrowUpAZ} size={14} />,
      onClick: () => void onOps([{ op: 'sort_rows', ...place, descending: true }]),
    },
    { divider: true },
    {
      label: t('table.insertLeft'),
      icon: <Icon of="arrowLeft" size={14} />,
      onClick: () => insertAt(index + 1),
    },
    {
      label: t('table.insertRight'),
      icon: <Icon of="arrowRight" size={14} />,
      onClick: () => insertAt(index + 2),
    },
    ...(table.columns.length > 1
      ? [
          { divider: true },
          {
            label: t('table.deleteColumn'),
            icon: <Icon of="trash" size={14} />,
            danger: true,
            onClick: () => void onOps([{ op: 'delete_column', ...place }]),
          },
        ]
      : []),
  ]

  return (
    // Each cell is read with it, and nobody wants to hear of the menu there.
    <th className={cx(columnRules(kind).isNumeric && 'is-number')} scope="col" aria-label={name}>
      {editable && (
        <MenuButton
          className="doc-col-menu"
          label={t('table.columnOptions', { column: name })}
          menuLabel={t('table.columnMenu', { column: name })}
          items={items}
        >
          <Icon of="grip" size={12} />
        </MenuButton>
      )}
      <span className="doc-col-name">
        <Icon of={COLUMN_KIND_ICONS[columnKind(kind)]} size={12} />
        <DocEditable
          value={name}
          plain
          singleLine
          editable={editable}
          ariaLabel={t('table.columnName')}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || isComposing(event)) return
            event.preventDefault()
            if (!onEnter(index)) event.currentTarget.blur()
          }}
          onCommit={(text) => {
            const typed = text.trim()
            if (typed === '') return false
            if (typed !== name) change({ name: typed })
            return true
          }}
        />
      </span>
    </th>
  )
}
