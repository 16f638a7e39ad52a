import { type ReactNode, useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Combobox, type ComboboxProps } from '../../../ui'
import { groupModelRows, modelMakerOf } from '../../lib/models/model-names'
import type { ModelOption } from '../../lib/models/model-options'
import { ModelMakerLogo } from './ModelMakerLogo'
import './model-picker.css'

export interface ModelPickerProps extends Omit<
  ComboboxProps<ModelOption>,
  'groups' | 'filter' | 'renderValue' | 'footer'
> {
  readonly options: readonly (ModelOption | null | undefined | false)[]
}

/** Chooses a model, wherever the app lets people choose one. */
export function ModelPicker({ options, placeholder, emptyText, ...rest }: ModelPickerProps) {
  const t = useTexts('models')
  const groups = useModelGroups(options)
  const chosen = options.find((option) => option && option.value === rest.value)
  return (
    <Combobox<ModelOption>
      variant="quiet"
      placeholder={placeholder ?? t('picker.placeholder')}
      emptyText={emptyText ?? t('picker.empty')}
      searchAriaLabel={t('picker.searchAriaLabel')}
      {...rest}
      groups={groups}
      filter={(row, query, contains) =>
        Boolean(row.pin) || contains(row.label, query) || contains(row.value, query)
      }
      renderValue={() =>
        chosen ? (
          <ChosenModel option={chosen} />
        ) : (
          <span className="is-placeholder">{placeholder ?? t('picker.placeholder')}</span>
        )
      }
    />
  )
}

function useModelGroups(options: ModelPickerProps['options']) {
  const t = useTexts('models')
  return useMemo(() => {
    const rows = options.filter((option): option is ModelOption => Boolean(option))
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
  }, [options, t])
}

const makerOf = ({ maker, pin, value, label }: ModelOption): string =>
  maker ?? (pin ? 'other' : modelMakerOf(value, label).key)

function ChosenModel({ option }: { readonly option: ModelOption }) {
  return (
    <span className="chosen-model">
      <ModelMakerLogo maker={makerOf(option)} size={13} />
      <span className="cut">{option.label}</span>
    </span>
  )
}
