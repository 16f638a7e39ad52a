import { useEffect, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Combobox, type ComboboxProps } from '../../../ui'
import { effortOptionsFor, pickEffort, resolveEffort } from '../../lib/models/efforts'
import type { ModelCatalog } from '../../lib/models/model-catalog'
import type { ModelOption } from '../../lib/models/model-options'
import { ChosenModel } from './ChosenModel'
import { effortLabel } from './effort-label'
import { EffortRow } from './EffortRow'
import { useModelGroups } from './use-model-groups'
import './model-picker.css'

export interface ModelPickerProps extends Omit<
  ComboboxProps<ModelOption>,
  'groups' | 'filter' | 'renderValue' | 'footer' | 'disableAnchorTracking'
> {
  readonly options: readonly (ModelOption | null | undefined | false)[]
  /** Given, even empty, the effort is chosen in the same list. */
  readonly modelEfforts?: ModelCatalog['modelEfforts']
  readonly effort?: string
  readonly onEffortChange?: (level: string) => void
}

type OpenDetails = Parameters<NonNullable<ModelPickerProps['onOpenChange']>>[1]

/** Chooses a model, wherever the app lets people choose one. */
export function ModelPicker(props: ModelPickerProps) {
  const {
    options,
    placeholder,
    emptyText,
    modelEfforts,
    effort = '',
    onEffortChange,
    ...rest
  } = props
  const t = useTexts('models')
  const groups = useModelGroups(options)
  const [isOpenItself, setIsOpenItself] = useState(false)
  const isOpen = props.open ?? isOpenItself
  const chosen = options.find((option) => option && option.value === rest.value) || undefined
  const efforts = effortOptionsFor(rest.value ?? '', modelEfforts)

  const changeOpen = (open: boolean, details: OpenDetails) => {
    setIsOpenItself(open)
    props.onOpenChange?.(open, details)
  }
  const staying = useStaying(modelEfforts, efforts !== null, changeOpen)
  const pickEffortLevel = (level: string) => {
    onEffortChange?.(level)
    changeOpen(false, { reason: 'item-press' })
  }
  const level = resolveEffort(effort, null, efforts) ?? efforts?.levels[0] ?? ''
  const footer = efforts && <EffortRow efforts={efforts} level={level} onPick={pickEffortLevel} />
  return (
    <Combobox<ModelOption>
      variant="quiet"
      emptyText={emptyText ?? t('picker.empty')}
      searchAriaLabel={t('picker.searchAriaLabel')}
      {...rest}
      open={isOpen}
      onOpenChange={staying.changeOpen}
      onValueChange={(value) => {
        staying.noteChoice(value, level)
        rest.onValueChange?.(value)
      }}
      groups={groups}
      filter={(row, query, contains) =>
        Boolean(row.pin) || contains(row.label, query) || contains(row.value, query)
      }
      disableAnchorTracking={modelEfforts !== undefined}
      footer={footer ?? (staying.fading !== null && <FadingEffortRow level={staying.fading} />)}
      renderValue={() =>
        chosen ? (
          <ChosenModel option={chosen} effort={pickEffort(effort, null, efforts)} />
        ) : (
          <span className="select-value is-placeholder">
            {placeholder ?? t('picker.placeholder')}
          </span>
        )
      }
    />
  )
}

const FADES_FOR_MS = 260

/** Who has just chosen a model may want to choose its effort next: the list stays for that. */
function useStaying(
  modelEfforts: ModelPickerProps['modelEfforts'],
  hasEfforts: boolean,
  changeOpen: (open: boolean, details: OpenDetails) => void,
) {
  const [fading, setFading] = useState<string | null>(null)
  const stays = useRef(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const noteChoice = (value: string, level: string) => {
    clearTimeout(timer.current)
    setFading(null)
    const offersEfforts = effortOptionsFor(value, modelEfforts) !== null
    stays.current = modelEfforts !== undefined && (offersEfforts || hasEfforts)
    if (offersEfforts || !stays.current) return
    // The effort's row fades before the list goes: both at once would look like a jump.
    setFading(level)
    timer.current = setTimeout(() => {
      setFading(null)
      changeOpen(false, { reason: 'item-press' })
    }, FADES_FOR_MS)
  }
  return {
    fading,
    noteChoice,
    changeOpen: (open: boolean, details: OpenDetails) => {
      const isRefused =
        !open && (isInFlyout(details) || (details.reason === 'item-press' && stays.current))
      stays.current = false
      if (!isRefused) changeOpen(open, details)
    },
  }
}

function FadingEffortRow({ level }: { readonly level: string }) {
  const t = useTexts('models')
  return (
    <div className="option effort-row is-fading" aria-hidden="true">
      <span className="option-text">{t('effort.label')}</span>
      <span className="option-hint">{effortLabel(t, level)}</span>
    </div>
  )
}

/** The effort's levels belong to the list, though they stand beside it. */
function isInFlyout(details: OpenDetails & { readonly event?: Event }): boolean {
  const target = details.event?.target
  return (
    details.reason === 'outside-press' &&
    target instanceof Element &&
    target.closest('[data-effort-flyout]') !== null
  )
}
