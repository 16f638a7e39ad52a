import { useTexts } from '../../../../lib/i18n'
import { stockBackground, type CustomTheme, type Theme } from '../../../../lib/look/custom-theme'
import { Checkbox, SegmentedControl } from '../../../../ui'
import '../agent/limits.css'
import './look.css'

interface ColourFieldProps {
  readonly label: string
  readonly value: string
  readonly disabled?: boolean
  readonly onChange: (colour: string) => void
}

export const ColourField = ({ label, value, disabled, onChange }: ColourFieldProps) => (
  <input
    type="color"
    className="colour"
    aria-label={label}
    value={value}
    disabled={disabled}
    onChange={(event) => onChange(event.target.value)}
  />
)

interface OptionalColourProps extends ColourFieldProps {
  /** What stands in place of a colour. */
  readonly tick: string
  readonly tickLabel: string
  readonly isTicked: boolean
  readonly onTick: (isTicked: boolean) => void
}

/** A colour, or none of one's own. */
export function OptionalColour({
  tick,
  tickLabel,
  isTicked,
  onTick,
  ...colour
}: OptionalColourProps) {
  return (
    <div className="colour-line">
      {/* oxlint-disable-next-line jsx-a11y/label-has-associated-control */}
      <label className="tick">
        <Checkbox size="sm" aria-label={tickLabel} checked={isTicked} onCheckedChange={onTick} />
        {tick}
      </label>
      <ColourField {...colour} disabled={isTicked} />
    </div>
  )
}

interface BackgroundFieldProps {
  readonly theme: Theme
  readonly value: string | null
  readonly label: string
  readonly defaultLabel: string
  readonly onChange: (colour: string | null) => void
}

export function BackgroundField(props: BackgroundFieldProps) {
  const t = useTexts('settings')
  const { theme, value, onChange } = props
  const stock = stockBackground(theme)
  return (
    <OptionalColour
      label={props.label}
      tick={t('appearance.background.default')}
      tickLabel={props.defaultLabel}
      value={value ?? stock}
      isTicked={value === null}
      onTick={(isStock) => onChange(isStock ? null : stock)}
      onChange={onChange}
    />
  )
}

const RADII = [
  { value: '0', name: 'square' },
  { value: '6', name: 'soft' },
  { value: '12', name: 'round' },
] as const

interface ChoiceProps<Value> {
  /** Whose look it is. */
  readonly of: 'appearance' | 'branding'
  readonly label: string
  readonly value: Value
  readonly onChange: (value: Value) => void
}

export function CornersChoice({ of, label, value, onChange }: ChoiceProps<number>) {
  const t = useTexts('settings')
  return (
    <SegmentedControl
      aria-label={label}
      value={String(value)}
      onValueChange={(radius) => onChange(Number(radius))}
      options={RADII.map(({ value: radius, name }) => ({
        value: radius,
        label: t(`appearance.corners.${name}`),
        'aria-label': t(`${of}.corners.${name}AriaLabel`),
        tooltip: t(`appearance.corners.${name}Hint`),
      }))}
    />
  )
}

const FONTS = ['standard', 'mono'] as const

export function TypefaceChoice({ of, label, value, onChange }: ChoiceProps<CustomTheme['font']>) {
  const t = useTexts('settings')
  return (
    <SegmentedControl
      aria-label={label}
      value={value}
      onValueChange={onChange}
      options={FONTS.map((font) => ({
        value: font,
        label: t(`appearance.typeface.${font}`),
        'aria-label': t(`${of}.typeface.${font}AriaLabel`),
        tooltip: t(`appearance.typeface.${font}Hint`),
      }))}
    />
  )
}
