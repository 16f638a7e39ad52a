/** The composer's choices stand there at once. What they open comes when it is needed. */
import { createControl } from '../../../lib/part'
import { flattenSelectOptions, RestingPicker, type SelectProps } from '../../../ui'
import { ChosenModel } from '../model-picker/ChosenModel'
import type { ModelPickerProps } from '../model-picker/ModelPicker'
import { ProjectButton } from '../project/ProjectButton'
import type { ProjectPickerProps } from '../project/ProjectPicker'

/**
 * The import stands inside the function, so the module is asked for only when that function runs.
 * The type import of the props leaves nothing at run time.
 */
export const LaterModelPicker = createControl<ModelPickerProps>(
  async () => (await import('../model-picker/ModelPicker')).ModelPicker,
  ({ ref, ariaLabel, placeholder, options, value }) => {
    // An entry of the options can be empty, so it is checked before its value is read. Without a
    // match the placeholder is drawn.
    const chosen = options.find((option) => option && option.value === value) || undefined
    return (
      <RestingPicker ref={ref} variant="quiet" ariaLabel={ariaLabel} chosenText={chosen?.label}>
        {chosen ? <ChosenModel option={chosen} effort={null} /> : placeholder}
      </RestingPicker>
    )
  },
)

export const LaterSelect = createControl<SelectProps>(
  async () => (await import('../../../ui/select/Select')).Select,
  ({ variant, ariaLabel, options = [], value }) => {
    // The options are flattened first, so that one search finds the value. A label that is not a
    // string is still drawn below, but is not passed on as `chosenText`.
    const chosen = flattenSelectOptions(options).find((option) => option.value === value)
    return (
      <RestingPicker
        variant={variant}
        ariaLabel={ariaLabel}
        chosenText={typeof chosen?.label === 'string' ? chosen.label : undefined}
      >
        {chosen?.label}
      </RestingPicker>
    )
  },
)

export const LaterProjectPicker = createControl<ProjectPickerProps>(
  async () => (await import('../project/ProjectPicker')).ProjectPicker,
  ({ project, noneLabel }) => <ProjectButton project={project} noneLabel={noneLabel} />,
)

/**
 * Starts the three loads together. The promise rejects as soon as one of them fails, while the
 * others run on.
 */
export const loadPickers = (): Promise<unknown> =>
  Promise.all([LaterModelPicker.load(), LaterSelect.load(), LaterProjectPicker.load()])
