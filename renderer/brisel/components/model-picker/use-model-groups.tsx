import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { isPaidPlan } from '../../../lib/hosted/plan-tiers'
import { usePlanUpgrade } from '../../state/account/plan-upgrade'
import { groupModelRows } from '../../lib/models/model-names'
import type { ModelOption } from '../../lib/models/model-options'
import { canShowActions } from '../../lib/turn/agent-errors'
import { AddCreditsPill, UpgradePill } from './row-pills'

/** The rows by their makers, each with what its plan means for it. */
export function useModelGroups(options: readonly (ModelOption | null | undefined | false)[]) {
  const t = useTexts('models')
  const { plan, tier: nextTier, canOffer } = usePlanUpgrade()
  const hasPaidPlan = isPaidPlan(plan)

  const wayToUse = ({ tierLocked, requiredTier }: ModelOption): ReactNode => {
    const tier = tierLocked ? (requiredTier ?? nextTier) : null
    return (
      <>
        {canOffer(tier) && <UpgradePill tier={tier} />}
        <AddCreditsPill />
      </>
    )
  }
  const decorate = (row: ModelOption): ModelOption => {
    if ((row.locked || row.budgetReached) && !canShowActions()) {
      return { ...row, title: undefined, action: undefined, tag: t('picker.unavailable') }
    }
    if (row.locked && !row.action) return { ...row, action: wayToUse(row) }
    const { coveredByTier, disabled, tag, pin } = row
    const isIncluded = coveredByTier === 'plus' || coveredByTier === 'pro'
    if (!hasPaidPlan || !isIncluded || disabled || tag || pin) return row
    return { ...row, tag: t('picker.tierTag', { tier: coveredByTier }) }
  }
  const rows = options.filter((option): option is ModelOption => Boolean(option)).map(decorate)
  const pinned = (pin: ModelOption['pin']) => ({
    key: `__pinned-${pin}__`,
    name: undefined,
    items: rows.filter((row) => row.pin === pin),
  })
  const names: Readonly<Record<string, ReactNode>> = {
    'open-weight': t('groups.openWeight'),
    other: t('groups.other'),
  }
  const byMaker = groupModelRows(rows.filter(({ pin }) => !pin))
  return [
    pinned('top'),
    ...byMaker.map((group) => ({ ...group, name: names[group.key] ?? group.name })),
    pinned('bottom'),
  ].filter(({ items }) => items.length > 0)
}
