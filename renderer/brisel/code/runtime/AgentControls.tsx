/*
 * Renders the fields for model, effort, permissions and personality over a draft that the caller
 * owns. A choice goes out through onChange as a new draft and comes back as a prop on the next
 * render. Model and permissions pass through changeModel and changeControls, since they can alter
 * other settings; effort and personality are replaced directly. ControlsProps is shared with the
 * other groups of controls.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Select } from '../../../ui'
import { ModelPicker } from '../../components/model-picker/ModelPicker'
import { effortLevelOptions, effortOptionsFor, resolveEffort } from '../../lib/models/efforts'
import { refreshModels, settings } from '../../state/data/settings'
import { permissionOptions } from '../composer/parts/permissions'
import { useModelOptions } from '../../components/model-picker/use-model-options'
import { ControlRow } from './ControlRow'
import {
  changeControls,
  changeModel,
  PERSONALITIES,
  type RuntimeControls,
} from './runtime-controls'

export interface ControlsProps {
  readonly draft: RuntimeControls
  /**
   * Expects the complete draft, not only what changed, because the dialog puts it in place of the
   * old one.
   */
  readonly onChange: (draft: RuntimeControls) => void
}

interface AgentControlsProps extends ControlsProps {
  /** Those of the task's agent. */
  readonly modelIds: readonly string[]
}

/** Who works, how hard, how freely and in what tone. */
export function AgentControls({ draft, onChange, modelIds }: AgentControlsProps) {
  const t = useTexts('code')
  const { modelEfforts } = useStore(settings)
  const { model } = draft
  // Null for a model without efforts to choose from, and then the whole reasoning row is left out.
  const efforts = effortOptionsFor(model, modelEfforts)
  return (
    <>
      <ControlRow title={t('runtimeControls.model')}>
        <ModelPicker
          variant="field"
          ariaLabel={t('runtimeControls.modelAriaLabel')}
          options={useModelOptions(modelIds, model)}
          value={model}
          onOpenChange={(isOpen) => {
            // Opening the picker asks for the models anew, without waiting for the answer.
            if (isOpen) void refreshModels()
          }}
          onValueChange={(next) => {
            // An empty choice is ignored, so the draft keeps its model. Efforts are looked up for
            // the model just picked, not for the one still in the draft, as changeModel has to fit
            // the old effort to the new model.
            if (next) onChange(changeModel(draft, next, effortOptionsFor(next, modelEfforts)))
          }}
        />
      </ControlRow>
      {efforts && (
        <ControlRow title={t('runtimeControls.reasoning')}>
          <Select
            ariaLabel={t('runtimeControls.reasoningAriaLabel')}
            placeholder={t('runtimeControls.effortPlaceholder')}
            value={resolveEffort(draft.reasoning_effort, null, efforts)}
            options={effortLevelOptions(efforts).map(({ value, label, description }) => ({
              value,
              label,
              description,
            }))}
            onValueChange={(effort) => onChange({ ...draft, reasoning_effort: effort })}
          />
        </ControlRow>
      )}
      <ControlRow title={t('runtimeControls.permissions')}>
        <Select
          ariaLabel={t('runtimeControls.permissionsAriaLabel')}
          value={draft.permission_mode}
          options={permissionOptions(draft.permission_mode, t)}
          onValueChange={(level) => onChange(changeControls(draft, { permission_mode: level }))}
        />
      </ControlRow>
      <ControlRow title={t('runtimeControls.personality')}>
        <Select
          ariaLabel={t('runtimeControls.personalityAriaLabel')}
          value={draft.personality}
          options={PERSONALITIES.map((value) => ({
            value,
            label: t(`runtimeControls.personalities.${value}`),
          }))}
          onValueChange={(next) => {
            // The field hands back a plain string. Finding it in PERSONALITIES narrows it to the
            // union type without a cast, and a value outside the list changes nothing.
            const personality = PERSONALITIES.find((one) => one === next)
            if (personality) onChange({ ...draft, personality })
          }}
        />
      </ControlRow>
    </>
  )
}
