/*
 * Edits one numeric limit, in display units, and offers a checkbox for no limit where the caller
 * names one. The draft holds the value as text, the raw typing stays in local state, and the spec
 * converts between the two. Each keystroke goes to the draft, and leaving the field clamps it. The
 * last real limit is remembered, so that unticking the checkbox can bring it back.
 */
import { useState } from 'react'
import { textOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Checkbox, Input } from '../../../../ui'
import {
  clampLimit,
  formatLimitNumber,
  isUnlimitedValue,
  limitFromDisplay,
  limitSpecWithDefault,
  limitToDisplay,
  restoreLimitValue,
  type LimitName,
} from '../../../lib/settings/limits'
import { settings } from '../../../state/data/settings'
import { setSetting, useDrafted } from '../draft/settings-draft'
import './limits.css'

interface BudgetFieldProps {
  readonly name: LimitName
  readonly label: string
  /** Offers to have none. */
  readonly noLimitLabel?: string
}

/** One limit of what a task may spend. */
export function BudgetField({ name, label, noLimitLabel }: BudgetFieldProps) {
  const t = useTexts('settings')
  // From the saved settings, not the draft: it is what restoreLimitValue can use besides the
  // remembered one.
  const saved = textOf(useStore(settings)[name])
  const { value, isLocked, defaults } = useDrafted((drafted) => ({
    value: textOf(drafted[name]),
    isLocked: drafted.limitsEnabled === false,
    defaults: drafted.budgetDefaults,
  }))
  const spec = limitSpecWithDefault(name, defaults)
  // With the limits switched off the field shows the fallback and is disabled. The draft keeps its
  // own value, which shows again when they are switched on.
  const locked = isLocked ? String(spec.fallback) : null
  /** Stays as it is until the field is left: "1." is on its way to 1.5, and "50" to no end. */
  const [typed, setTyped] = useState<string | null>(null)
  const isTyping = typed !== null
  // Never true while typing. Otherwise typing a number that counts as unlimited would tick the
  // checkbox and disable the field in the middle of the input.
  const isUnlimited =
    noLimitLabel !== undefined && !isTyping && isUnlimitedValue(locked ?? value, spec)
  const [remembered, setRemembered] = useState('')
  // Set during render, which React allows for a component's own state; the comparison ends the
  // repetition. If the value goes from "500" to unlimited, "500" stays remembered and is handed to
  // restoreLimitValue later.
  if (!isTyping && !isUnlimitedValue(value, spec) && value !== remembered) setRemembered(value)

  const restored = () => restoreLimitValue(remembered, saved, spec)
  const shown = locked ?? (isUnlimited ? restored() : value || String(spec.fallback))
  const inUnits = (limit: number | string) => formatLimitNumber(limitToDisplay(String(limit), spec))
  const [min, max, fallback] = [spec.min, spec.max, spec.fallback].map(inUnits)
  const isMillions = spec.unitDivisor !== undefined
  const range = `${min}–${max} · ${t('budget.default', { value: fallback ?? '' })}`
  const hint = isLocked ? t('budget.safetyLimit') : isUnlimited ? t('budget.noLimitHint') : range
  return (
    <>
      <Input
        wrapperClassName="budget"
        className={isMillions ? undefined : 'budget'}
        inputMode="decimal"
        aria-label={label}
        title={t('budget.fieldTitle', {
          label,
          min: min ?? '',
          max: max ?? '',
          fallback: fallback ?? '',
          unit: isMillions ? 'million' : 'none',
        })}
        disabled={isLocked || isUnlimited}
        value={typed ?? inUnits(shown)}
        placeholder={fallback}
        onChange={(text) => {
          setTyped(text)
          // The draft gets the converted limit at once, while the field keeps showing the text
          // exactly as typed.
          setSetting(name, limitFromDisplay(text, spec))
        }}
        onBlur={() => {
          // Only after typing: passing through the field with the tab key must not change the
          // draft. The value is the draft's, already converted, so it is clamped in its own units
          // and not in those on display.
          if (isTyping) setSetting(name, clampLimit(value, spec))
          setTyped(null)
        }}
        trailing={isMillions && t('budget.millionTokens')}
      />
      <p className="budget-range">
        {hint}
        {noLimitLabel && (
          <>
            <span>{t('budget.or')}</span>
            {/* oxlint-disable-next-line jsx-a11y/label-has-associated-control */}
            <label className="tick">
              <Checkbox
                size="sm"
                checked={isUnlimited}
                disabled={isLocked}
                onCheckedChange={(isOn) => setSetting(name, isOn ? String(spec.max) : restored())}
              />
              {noLimitLabel}
            </label>
          </>
        )}
      </p>
    </>
  )
}
