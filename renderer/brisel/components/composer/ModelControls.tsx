/*
 * Shows the model and effort pickers, or what stands in for them while no models are offered. An
 * empty list, once settings are loaded and the server is online, leads to a refresh. The
 * placeholder stays until that has settled and hostedModels says 'there'; if the list is empty
 * even then, a button to the settings takes its place. Both pickers call useComposerPicks with the
 * same task id, and the effort picker derives its levels from the model it gets there.
 */
import { memo, useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon, IconButton, Tooltip } from '../../../ui'
import {
  effortLevelOptions,
  effortOptionsFor,
  type EffortOptions,
  resolveEffort,
} from '../../lib/models/efforts'
import { MODEL_ROUTER_ID } from '../../lib/models/model-names'
import type { ModelOption } from '../../lib/models/model-options'
import { roleRow } from '../../lib/settings/role-rows'
import { connectedModel, useOfferedModels } from '../../state/data/models'
import { hostedModels } from '../../state/data/missing-models'
import { refreshModels, settings, settingsLoaded } from '../../state/data/settings'
import { openSettings } from '../../state/settings-dialog'
import { newTaskHarness } from '../../state/store/new-task-harness'
import { isServerOnline } from '../../state/store/server'
import { buildModelPickerOptions } from '../model-picker/model-picker-options'
import { ModelButtonPlaceholder } from '../model-picker/ModelButtonPlaceholder'
import { ModelMakerLogo } from '../model-picker/ModelMakerLogo'
import { LaterModelPicker, LaterSelect } from './pickers'
import { useComposerPicks } from './use-composer-picks'
import './composer.css'

/** How often opening the picker may ask for a new list. */
const REFRESH_PAUSE_MS = 5000

interface ModelControlsProps {
  readonly taskId: string | undefined
}

/** The model and how hard it thinks. Typing does not draw it again. */
export const ModelControls = memo(function ModelControls({ taskId }: ModelControlsProps) {
  const t = useTexts('chat')
  const picker = useRef<HTMLButtonElement>(null)
  const isEmpty = useOfferedModels().length === 0
  const isOnline = useStore(isServerOnline)
  const isReady = useStore(settingsLoaded) && isOnline
  const isLooking = useLookForModels(isEmpty && isReady)
  const hosted = useStore(hostedModels)
  // Settling the refresh is not enough: with an empty list and hosted at 'unavailable' this stays
  // true, so the placeholder with its retry remains and ConnectProvider is held back.
  const isWaiting = isEmpty && (!isReady || isLooking || hosted !== 'there')
  // Stays false if models were there from the first drawing, so only an arrival after a wait is
  // announced.
  const haveCome = useArrival(isWaiting) && !isEmpty
  return (
    <>
      <output className="unseen">{haveCome && t('composer.model.loaded')}</output>
      {isWaiting && (
        <ModelButtonPlaceholder
          unavailable={!isOnline || hosted === 'unavailable'}
          onRetry={() => void refreshModels()}
          onFocusLost={() => requestAnimationFrame(() => picker.current?.focus())}
        />
      )}
      {isEmpty && !isWaiting && <ConnectProvider />}
      {!isEmpty && (
        <>
          <ModelSelect taskId={taskId} ref={picker} />
          <EffortSelect taskId={taskId} />
        </>
      )}
    </>
  )
})

/** The person's own server tells its models only when it is asked. */
function useLookForModels(isMissing: boolean): boolean {
  // Not set back: if the models vanish again later, the effect asks again, but that counts as no
  // new search.
  const [isDone, setIsDone] = useState(false)
  useEffect(() => {
    // A failed refresh ends the search too, otherwise the wait would never end.
    if (isMissing) void refreshModels().finally(() => setIsDone(true))
  }, [isMissing])
  // Already true in the first drawing, before the effect has run, so the button to the settings
  // does not flash up.
  return isMissing && !isDone
}

/** True from when a wait ends. */
function useArrival(isWaiting: boolean): boolean {
  const [hasWaited, setHasWaited] = useState(isWaiting)
  // Set while drawing, so React repeats this drawing at once; the check on hasWaited keeps that
  // from looping.
  if (isWaiting && !hasWaited) setHasWaited(true)
  return hasWaited && !isWaiting
}

function ConnectProvider() {
  const t = useTexts('chat')
  const p = useTexts('projects')
  return (
    <Tooltip content={t('composer.model.connectProvider')}>
      <button
        type="button"
        className="select quiet meta-pill"
        onClick={() => openSettings('agent')}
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

function ModelSelect({ taskId, ref }: ModelSelectProps) {
  const t = useTexts('chat')
  const known = useStore(settings)
  const models = useOfferedModels()
  const [{ model }, pick] = useComposerPicks(taskId)
  const [isOpen, setIsOpen] = useState(false)
  // Zero lets the first opening refresh. A ref, as nothing drawn depends on it.
  const refreshedAt = useRef(0)
  // Must stay the same function: the router's memo depends on it, and the list of options on the
  // router.
  const close = useCallback(() => setIsOpen(false), [])
  const router = useRouterOption(close)
  const connected = connectedModel(known)
  // The router picks a model for each message, which the coding tool cannot.
  const isForTool = useStore(newTaskHarness) === 'claude-code' && taskId === undefined
  const options = useMemo(() => {
    const listed = buildModelPickerOptions(models, known)
    return connected || isForTool ? listed : [router, ...listed]
  }, [models, known, connected, router, isForTool])
  const standard = isForTool ? roleRow(known, 'coding').model : connected
  // The router may be picked while its row is left out; then the standard model is shown instead.
  // Without a standard the router's id stays, and an id that is not in the options reaches the
  // picker as ''.
  const value = model === MODEL_ROUTER_ID ? (standard ?? model) : model

  const changeOpen = (open: boolean) => {
    setIsOpen(open)
    // Counted from the start of the last refresh made here: after one at 10000, opening at 13000
    // asks nothing, opening at 15000 asks again.
    if (!open || Date.now() - refreshedAt.current < REFRESH_PAUSE_MS) return
    refreshedAt.current = Date.now()
    void refreshModels()
  }
  return (
    <LaterModelPicker
      ref={ref}
      ariaLabel={t('composer.model.choose')}
      placeholder={t('composer.model.select')}
      options={options}
      value={options.some((option) => option.value === value) ? value : ''}
      open={isOpen}
      onOpenChange={changeOpen}
      onValueChange={(id) => {
        if (id) pick({ model: id })
      }}
    />
  )
}

function useRouterOption(close: () => void): ModelOption {
  const t = useTexts('chat')
  const p = useTexts('projects')
  return useMemo(
    () => ({
      value: MODEL_ROUTER_ID,
      label: p('messages.modelCatalog.modelRouter.label'),
      maker: 'verdile',
      title: t('composer.model.routerTitle'),
      action: (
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
            // The picker's open state is held by ModelSelect, so it is closed here by hand.
            close()
            openSettings('agent')
          }}
        />
      ),
    }),
    [t, p, close],
  )
}

const stop = (event: React.SyntheticEvent): void => event.stopPropagation()

function EffortSelect({ taskId }: ModelControlsProps) {
  const t = useTexts('chat')
  const { modelEfforts, planningReasoningEffort } = useStore(settings)
  const [{ model, effort }, pick] = useComposerPicks(taskId)
  const [isOpen, setIsOpen] = useState(false)
  const options = effortOptionsFor(model, modelEfforts)
  // While no efforts are known, a missing level proves nothing, and a reset would wipe a valid
  // pick.
  const areKnown = Object.keys(modelEfforts ?? {}).length > 0
  // The key names the pair, so going from one unfit pair straight to another resets again, which a
  // plain true would not. With levels low and high, model a and effort max give 'a:max', and the
  // effort becomes ''. Has to stand before the early return, as hooks must run in each drawing.
  useKnownEffort(areKnown && !isKnownTo(options, effort) && `${model}:${effort}`, () =>
    pick({ effort: '' }),
  )
  if (!options) return null
  // An empty text counts as not set and becomes null.
  const planning = textOf(planningReasoningEffort) || null
  return (
    <LaterSelect
      variant="quiet"
      ariaLabel={t('composer.model.effort')}
      value={resolveEffort(effort, planning, options) ?? options.levels[0]}
      open={isOpen}
      onOpenChange={setIsOpen}
      onValueChange={(level) => pick({ effort: level })}
      options={effortLevelOptions(options)}
    />
  )
}

/**
 * The empty effort fits each model, which also ends the reset; without options nothing else fits.
 */
const isKnownTo = (options: EffortOptions | null, effort: string): boolean =>
  effort === '' || options?.levels.includes(effort) === true

/** An effort that the model does not have goes back to the model's own, once the efforts are known. */
function useKnownEffort(unknown: string | false, onReset: () => void): void {
  // Calls the newest onReset without being a dependency, so a new arrow function in each drawing
  // does not run the effect again.
  const reset = useEffectEvent(onReset)
  useEffect(() => {
    if (unknown) reset()
  }, [unknown])
}
