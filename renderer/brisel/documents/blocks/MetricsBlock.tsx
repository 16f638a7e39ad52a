/*
 * Draws a row of figures, each with a label, a value and a change that can be edited in place. The
 * three fields share one recipe, fieldOf, which reads the text from items and, on commit, posts
 * the whole list with that one text replaced. The arrow beside a change is worked out from its
 * text at each draw and is not stored.
 */
import type { DocMetric, DocMetrics } from '../../../../shared/documents/document'
import type { DocOp } from '../../../../shared/documents/operations/operation'
import { useTexts } from '../../../lib/i18n'
import { cx, Icon } from '../../../ui'
import { DocEditable } from '../text/DocEditable'
import './metrics.css'

interface MetricsBlockProps {
  readonly block: DocMetrics
  readonly editable: boolean
  readonly onOps: (ops: readonly DocOp[]) => unknown
}

function arrowOf(delta: string) {
  // Undefined for an empty or blank text, which ends in no arrow. ' +4%' gives '+' and so arrowUp,
  // while '4%' gives null.
  const sign = delta.trimStart()[0]
  // Both the keyboard's hyphen and the typographic minus sign count as minus.
  if (sign === '-' || sign === '−') return 'arrowDown'
  return sign === '+' ? 'arrowUp' : null
}

/** A row of key figures. */
export function MetricsBlock({ block, editable, onOps }: MetricsBlockProps) {
  const t = useTexts('docs')
  const { id, items } = block
  // The place in the list stands in for an id, so at must be the index in the same items that are
  // being drawn.
  const fieldOf = (at: number, name: keyof DocMetric) => ({
    value: items[at]?.[name] ?? '',
    plain: true,
    singleLine: true,
    editable,
    onCommit(text: string) {
      // The op sets items as a whole, so the other figures have to be sent along unchanged. Copies
      // are made because the block is read-only.
      const changed = items.map((item, place) => (place === at ? { ...item, [name]: text } : item))
      void onOps([{ op: 'update', id, set: { items: changed } }])
    },
  })
  return (
    <ul className="doc-metrics">
      {items.map(({ label, delta = '', tone }, at) => {
        const arrow = arrowOf(delta)
        return (
          // Figures have no ids, and keep their places.
          // oxlint-disable-next-line react/no-array-index-key
          <li key={at}>
            <DocEditable
              {...fieldOf(at, 'label')}
              className="metric-label"
              placeholder={t('metrics.label')}
              ariaLabel={t('metrics.label')}
            />
            <DocEditable
              {...fieldOf(at, 'value')}
              className="metric-value"
              placeholder="0"
              ariaLabel={label}
            />
            {(delta !== '' || editable) && (
              <span
                className={cx('metric-delta', tone && `is-${tone}`, delta === '' && 'is-empty')}
              >
                {arrow && <Icon of={arrow} size={12} />}
                <DocEditable
                  {...fieldOf(at, 'delta')}
                  placeholder={editable ? t('metrics.change') : ''}
                  ariaLabel={t('metrics.change')}
                />
              </span>
            )}
          </li>
        )
      })}
    </ul>
  )
}
