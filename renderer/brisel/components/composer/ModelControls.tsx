import { memo, useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon, IconButton, Select, Tooltip } from '../../../ui'
import {
  effortLevelOptions,
  effortOptionsFor,
  type EffortOptions,
  resolveEffort,
} from '../../lib/models/efforts'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import type { ModelOption } from '../../lib/models/model-options'
import { buildModelPickerOptions } from '../model-picker/model-picker-options'
import { ModelButtonPlaceholder } from '../model-picker/ModelButtonPlaceholder'
import { ModelMakerLogo } from '../model-picker/ModelMakerLogo'
import { ModelPicker } from '../model-picker/ModelPicker'
import type { ComposerProps } from '../../lib/composer-types'

/** How often opening the picker may ask for a new list. */
const REFRESH_PAUSE_MS = 5000

const NO_MODELS: NonNullable<ComposerProps['models']> = []

interface ModelControlsProps {
  readonly composer: ComposerProps
}

/** The model and how hard it thinks. Typing does not draw it again. */
export const ModelControls = memo(function ModelControls({ composer }: ModelControlsProps) {
  const { metaReadOnly = false, modelReadOnly = metaReadOnly, model } = composer
  const t = useTexts('chat')
  if (modelReadOnly) {
    return (
      <span className="meta-pill" title={t('composer.model.fixed')}>
        <span className="cut">{model?.name || t('composer.model.model')}</span>
      </span>
    )
  }
  return <ModelChoiceControls composer={composer} />
})

function ModelChoiceControls({ composer }: ModelControlsProps) {
  const { models = NO_MODELS, modelMeta = {}, onOpenSettings } = composer
  const t = useTexts('chat')
  const picker = useRef<HTMLButtonElement>(null)
  const isMissing = models.length === 0 && onOpenSettings !== undefined
  const isWaiting = Boolean(modelMeta.modelsLoading || modelMeta.modelsUnavailable)
  const haveCome = useArrival(models.length === 0 && isWaiting) && models.length > 0
  const status = <output className="unseen">{haveCome && t('composer.model.loaded')}</output>
  if (isMissing && isWaiting) {
    return (
      <>
        {status}
        <ModelButtonPlaceholder
          unavailable={modelMeta.modelsUnavailable && !modelMeta.modelsLoading}
          onRetry={modelMeta.onRetryModels}
          onFocusLost={() => requestAnimationFrame(() => picker.current?.focus())}
        />
      </>
    )
  }
  return (
    <>
      {status}
      {isMissing ? (
        <ConnectProvider onOpenSettings={onOpenSettings} />
      ) : (
        <>
          <ModelSelect composer={composer} ref={picker} />
          <EffortSelect composer={composer} />
        </>
      )}
    </>
  )
}

/** True from when a wait ends. */
function useArrival(isWaiting: boolean): boolean {
  const [hasWaited, setHasWaited] = useState(isWaiting)
  if (isWaiting && !hasWaited) setHasWaited(true)
  return hasWaited && !isWaiting
}

function ConnectProvider({ onOpenSettings }: Required<Pick<ComposerProps, 'onOpenSettings'>>) {
  const t = useTexts('chat')
  const p = useTexts('projects')
  return (
    <Tooltip content={t('composer.model.connectProvider')}>
      <button
        type="button"
        className="select quiet meta-pill"
        onClick={() => onOpenSettings('agent')}
      >
        <ModelMakerLogo maker="other" size={13} />
        <span className="cut">{p('messages.modelCatalog.modelRouter.label')}</span>
        <Icon of="settings" size={12} />
      </button>
    </Tooltip>
  )
}

interface ModelSelectProps extends ModelControlsProps {
  readonly ref: React.Ref<HTMLButtonElement>
}

function ModelSelect({ composer, ref }: ModelSelectProps) {
  const { model, models, modelMeta, onModelChange, onOpenSettings } = composer
  const t = useTexts('chat')
  const [isOpen, setIsOpen] = useState(false)
  const refreshedAt = useRef(0)
  const close = useCallback(() => setIsOpen(false), [])
  const router = useRouterOption(onOpenSettings, close)
  const listed = useMemo(() => buildModelPickerOptions(models, modelMeta), [models, modelMeta])
  const options = useMemo(() => [router, ...listed], [router, listed])

  const changeOpen = (open: boolean) => {
    setIsOpen(open)
    if (!open || Date.now() - refreshedAt.current < REFRESH_PAUSE_MS) return
    refreshedAt.current = Date.now()
    modelMeta?.onRefresh?.()
  }
  return (
    <ModelPicker
      ref={ref}
      ariaLabel={t('composer.model.choose')}
      placeholder={t('composer.model.select')}
      options={options}
      value={options.some(({ value }) => value === model?.id) ? model?.id : ''}
      open={isOpen}
      onOpenChange={changeOpen}
      onValueChange={(id) => {
        const chosen = options.find(({ value }) => value === id)
        if (id) onModelChange?.({ id, name: chosen?.label ?? id })
      }}
    />
  )
}

function useRouterOption(
  onOpenSettings: ComposerProps['onOpenSettings'],
  close: () => void,
): ModelOption {
  const t = useTexts('chat')
  const p = useTexts('projects')
  return useMemo(
    () => ({
      value: MODEL_ROUTER_ID,
      label: p('messages.modelCatalog.modelRouter.label'),
      maker: 'verdile',
      title: t('composer.model.routerTitle'),
      action: onOpenSettings && (
        <IconButton
          of="settings"
          size="xxs"
          tabIndex={-1}
          label={t('composer.model.routerSettings')}
          // The row itself is not chosen.
          onPointerDown={stop}
          onMouseDown={stop}
          onClick={(event) => {
            stop(event)
            close()
            onOpenSettings('agent')
          }}
        />
      ),
    }),
    [t, p, onOpenSettings, close],
  )
}

const stop = (event: React.SyntheticEvent): void => event.stopPropagation()

function EffortSelect({ composer }: ModelControlsProps) {
  const { model, modelMeta, effort = '', onEffortChange } = composer
  const t = useTexts('chat')
  const options = effortOptionsFor(model?.id ?? '', modelMeta?.modelEfforts)
  useKnownEffort(composer, options)
  if (!options) return null
  const planning = modelMeta?.planningReasoningEffort
  return (
    <Select
      variant="quiet"
      ariaLabel={t('composer.model.effort')}
      value={resolveEffort(effort, planning, options) ?? options.levels[0]}
      onValueChange={onEffortChange}
      options={effortLevelOptions(options)}
    />
  )
}

/** An effort that the model does not have goes back to the model's own, once the efforts are known. */
function useKnownEffort(composer: ComposerProps, options: EffortOptions | null): void {
  const { effort = '', model, modelMeta, onEffortChange } = composer
  const areKnown = Object.keys(modelMeta?.modelEfforts ?? {}).length > 0
  const isKnown = effort === '' || !areKnown || options?.levels.includes(effort)
  const unknown = isKnown ? null : `${model?.id}:${effort}`
  const reset = useEffectEvent(() => onEffortChange?.(''))
  useEffect(() => {
    if (unknown) reset()
  }, [unknown])
}
