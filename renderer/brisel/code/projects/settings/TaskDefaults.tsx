/*
 * Renders two groups of controlled fields for a project's settings: how its tasks start, and the
 * ports and variables of their environment. Neither component keeps state; each reads the form and
 * reports an edit through onChange as a partial form with just the edited field. Where the form
 * uses null for "no own choice", the selects work with a string value instead, which is turned
 * back into null on the way out.
 */
import { brandProductName } from '../../../../lib/product-name'
import { useTexts } from '../../../../lib/i18n'
import { FormField, Input, Select, Textarea } from '../../../../ui'
import { ModelPicker } from '../../../components/model-picker/ModelPicker'
import { MODEL_DEFAULT_EFFORT } from '../../../lib/models/efforts'
import { refreshModels } from '../../../state/data/settings'
import { isPermissionLevel, permissionOptions } from '../../composer/parts/permissions'
import { WORKSPACE_MODES } from '../../new-task/pickers/workspace-modes'
import type { ProjectForm } from './project-form'
import type { useProjectModels } from './use-project-models'

interface FieldsProps {
  readonly form: ProjectForm
  /**
   * Receives only the fields that changed, so the caller has to merge them into the form it holds.
   */
  readonly onChange: (fields: Partial<ProjectForm>) => void
}

interface TaskDefaultsProps extends FieldsProps {
  /**
   * Supplies the options, and also the model and effort to display. Edits to those two still go to
   * the form through onChange.
   */
  readonly models: ReturnType<typeof useProjectModels>
  /** There is more than one way to work in the project. */
  readonly hasWorkspaces: boolean
}

/**
 * Stands for null in the workspace select, which needs a string for each option. A null mode shows
 * as this value, and choosing it stores null again.
 */
const USUAL = 'default'

/** How the project's tasks begin, unless somebody says otherwise. */
export function TaskDefaults({ form, onChange, models, hasWorkspaces }: TaskDefaultsProps) {
  // Choosing another agent reports the engine id alone; the model and effort in the form are not
  // reset here. The effort field appears only if there are effort options, and its entry for the
  // model's default is stored as null.
  const t = useTexts('code')
  return (
    <div className="setup-pairs">
      <FormField label={t('projectSettings.defaults.agent')}>
        <Select
          ariaLabel={t('projectSettings.defaults.agentAriaLabel')}
          value={form.engineId}
          options={models.engineOptions}
          placeholder={form.engineId}
          onValueChange={(engineId) => onChange({ engineId })}
        />
      </FormField>
      <FormField label={t('projectSettings.defaults.model')}>
        <ModelPicker
          variant="field"
          ariaLabel={t('projectSettings.defaults.modelAriaLabel')}
          placeholder={t('projectSettings.defaults.modelPlaceholder')}
          emptyText={t('projectSettings.defaults.noModels')}
          options={models.modelOptions}
          value={models.model}
          onOpenChange={(isOpen) => {
            // Asks for fresh models each time the picker opens. The call is not awaited, so the
            // picker opens with the options it already has.
            if (isOpen) void refreshModels()
          }}
          onValueChange={(model) => {
            // An empty value is ignored, and the form keeps the model it had.
            if (model) onChange({ model })
          }}
        />
      </FormField>
      {models.effortOptions && (
        <FormField label={t('projectSettings.defaults.reasoning')}>
          <Select
            ariaLabel={t('projectSettings.defaults.reasoningAriaLabel')}
            value={models.effort}
            options={models.effortOptions}
            onValueChange={(effort) =>
              onChange({ effort: effort === MODEL_DEFAULT_EFFORT ? null : effort })
            }
          />
        </FormField>
      )}
      <FormField label={t('projectSettings.defaults.permissions')}>
        <Select
          ariaLabel={t('projectSettings.defaults.permissionsAriaLabel')}
          value={form.permission}
          options={permissionOptions(form.permission, t)}
          onValueChange={(permission) => {
            // The guard narrows the value to a known permission level; anything else is dropped
            // without a change.
            if (isPermissionLevel(permission)) onChange({ permission })
          }}
        />
      </FormField>
      {hasWorkspaces && (
        <FormField label={t('projectSettings.defaults.workspace')}>
          <Select
            ariaLabel={t('projectSettings.defaults.workspaceAriaLabel')}
            value={form.workspaceMode ?? USUAL}
            options={[
              {
                value: USUAL,
                label: t('workspaceMode.default.label'),
                description: t('workspaceMode.default.title', { product: brandProductName() }),
              },
              ...WORKSPACE_MODES.map(({ value, label, title }) => ({
                value,
                label: t(label),
                description: t(title),
              })),
            ]}
            onValueChange={(mode) => onChange({ workspaceMode: mode === USUAL ? null : mode })}
          />
        </FormField>
      )}
    </div>
  )
}

/**
 * Shows the expected format as a placeholder, one NAME=value to a line. It is never part of the
 * form's value.
 */
const VARIABLES_EXAMPLE = 'API_URL=http://127.0.0.1:4000\nNODE_ENV=development'

/** What programs of the project find around them. */
export function EnvironmentFields({ form, onChange }: FieldsProps) {
  // Both fields keep the raw text, so a half-typed line is no error while typing. Reading happens
  // in fieldsOf: "PORT, API_PORT" becomes two names there, and a line such as "API_URL" without an
  // equals sign throws.
  const t = useTexts('code')
  return (
    <>
      <FormField
        label={t('projectSettings.environment.ports')}
        help={t('projectSettings.environment.portsHelp')}
      >
        <Input
          variant="mono"
          spellCheck={false}
          placeholder="PORT, API_PORT"
          value={form.ports}
          onChange={(ports) => onChange({ ports })}
        />
      </FormField>
      <FormField
        label={t('projectSettings.environment.variables')}
        help={t('projectSettings.environment.variablesHelp')}
      >
        <Textarea
          variant="mono"
          rows={3}
          spellCheck={false}
          placeholder={VARIABLES_EXAMPLE}
          value={form.variables}
          onChange={(variables) => onChange({ variables })}
        />
      </FormField>
    </>
  )
}
