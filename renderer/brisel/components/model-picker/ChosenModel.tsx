/*
 * Puts the maker's logo, the model's name and, if there is one, the effort side by side. Name and
 * effort are separate animated labels, so each follows its own change of width.
 */
import type { ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { modelMakerOf } from '../../lib/models/model-names'
import type { ModelOption } from '../../lib/models/model-options'
import { AnimatedLabel } from './AnimatedLabel'
import { effortLabel } from './effort-label'
import { ModelMakerLogo } from './ModelMakerLogo'
import './model-picker.css'

/**
 * A maker named by the option wins. A pinned row without one counts as 'other', and its value and
 * label are not consulted.
 */
const makerOf = ({ maker, pin, value, label }: ModelOption): string =>
  maker ?? (pin ? 'other' : modelMakerOf(value, label).key)

interface ChosenModelProps {
  readonly option: ModelOption
  readonly effort: string | null
}

/** What the closed picker shows. */
export function ChosenModel({ option, effort }: ChosenModelProps): ReactNode {
  const t = useTexts('models')
  return (
    <span className="chosen-model">
      <ModelMakerLogo maker={makerOf(option)} size={13} />
      <AnimatedLabel>{option.label}</AnimatedLabel>
      {effort && <AnimatedLabel>{`· ${effortLabel(t, effort)}`}</AnimatedLabel>}
    </span>
  )
}
