/*
 * Renders what one side of a comparison has cost: a button with the total, and a table with the
 * figures turn by turn. Both start from sideCostText. Without a cost the button gives way to a
 * plan note or to nothing, and the table to nothing. Whether the details are open is not kept
 * here: the caller passes isOpen and hears of a click through onToggle. The table's rows come from
 * buildUsageRows, which gets the usage together with the turn summaries.
 */
import { formatSentences, useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import type { SideLabel } from '../../../lib/comparisons/comparison'
import type { TurnSummary } from '../../../lib/comparisons/turns'
import {
  buildUsageRows,
  formatTokens,
  isPlanCovered,
  sideCostText,
  totalTokens,
  type SideUsage,
  type UsageRow,
} from '../../../lib/comparisons/usage'
import { canShowActions } from '../../../lib/turn/agent-errors'
import '../compare.css'

interface CostToggleProps {
  readonly label: SideLabel
  readonly usage: SideUsage
  readonly isOpen: boolean
  readonly onToggle: () => void
}

/** What a side has cost, as far as anybody knows. It opens the turns of both. */
export function CostToggle({ label, usage, isOpen, onToggle }: CostToggleProps) {
  const t = useTexts('artifacts')
  // Has to stay below useTexts: React needs the same hooks in the same order on each render.
  if (!canShowActions()) return null
  const cost = sideCostText(usage)?.text
  if (!cost) {
    // The plan note needs both conditions. Usage that is not available shows nothing, so that
    // missing figures do not read as covered by the plan.
    return usage.available && isPlanCovered(usage) ? (
      <span className="side-cost">{t('compare.includedInPlan')}</span>
    ) : null
  }
  return (
    <button
      type="button"
      className="side-cost"
      aria-expanded={isOpen}
      aria-label={t('compare.costToggle', {
        side: label.toUpperCase(),
        cost,
        open: isOpen ? 'yes' : 'no',
      })}
      onClick={onToggle}
    >
      <b>{cost}</b> {t('compare.total')}
      <Icon of="chevDown" size={12} />
    </button>
  )
}

interface UsageTableProps {
  readonly label: SideLabel
  readonly usage: SideUsage
  readonly turns: readonly TurnSummary[]
}

export function UsageTable({ label, usage, turns }: UsageTableProps) {
  const t = useTexts('artifacts')
  // Kept as a whole object, because its notes follow the list price sentence below the table.
  const cost = sideCostText(usage)
  if (!cost) return null
  const tokens = formatTokens(totalTokens(usage))
  return (
    <div className="side-usage">
      <p>
        <b>{t('compare.usageByTurn')}</b>{' '}
        {t('compare.usageSummary', { count: usage.turns?.length ?? 0, tokens })}
      </p>
      <table aria-label={t('compare.sideUsage', { side: label.toUpperCase() })}>
        <thead>
          <tr>
            <th>{t('compare.columns.turn')}</th>
            <th>{t('compare.columns.time')}</th>
            <th>{t('compare.columns.input')}</th>
            <th>{t('compare.columns.output')}</th>
            <th>{t('compare.columns.cost')}</th>
          </tr>
        </thead>
        <tbody>
          {buildUsageRows(usage, turns).map((row) => (
            <Row key={row.label} row={row} />
          ))}
        </tbody>
      </table>
      <p>{formatSentences([t('compare.listPriceNote'), ...cost.notes])}</p>
    </div>
  )
}

/**
 * A turn without counted figures puts one note across input, output and cost, so the row still
 * fills the five columns of the head.
 */
function Row({ row: { label, time, counted } }: { readonly row: UsageRow }) {
  const t = useTexts('artifacts')
  return (
    <tr>
      <th scope="row">{label}</th>
      <td>{time ?? '–'}</td>
      {counted ? (
        <>
          <td title={counted.inputDetail}>{counted.input}</td>
          <td>{counted.output}</td>
          <td>{counted.cost}</td>
        </>
      ) : (
        <td colSpan={3}>{t('compare.includedInPlan')}</td>
      )}
    </tr>
  )
}
