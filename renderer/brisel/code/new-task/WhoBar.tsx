/*
 * Renders the row under the prompt: attachments and planning, permission, agent, model, effort and
 * the start button. The pickers hold no state here; they show draft.agent and send each change
 * back through agent.pick as an object with just the changed field. Whether the button can be
 * pressed is decided by draft.readiness together with the plan, and busy disables the other
 * controls.
 */
import { useTexts } from '../../../lib/i18n'
import { Button, Icon, Select, Spinner } from '../../../ui'
import { ModelPicker } from '../../components/model-picker/ModelPicker'
import { ComposerAddMenu } from '../composer/parts/ComposerAddMenu'
import { PermissionPicker } from '../composer/parts/PermissionPicker'
import type { NewTaskDraft } from './draft/use-new-task-draft'
import '../../components/composer/composer.css'
import './new-task.css'

/**
 * Shared by the prompt, where a command switches planning, and by this row, where the add menu
 * does. The wish and the ability are kept apart: isOn may be true while isAvailable is false.
 */
export interface PlanChoice {
  readonly isOn: boolean
  readonly change: (isOn: boolean) => void
  /** This agent can plan, on this computer. */
  readonly isAvailable: boolean
  /** It was asked for, and cannot be had here. */
  readonly isBlocked: boolean
}

interface WhoBarProps {
  readonly draft: NewTaskDraft
  readonly plan: PlanChoice
  readonly busy: boolean
  readonly onAttach: () => void
  readonly onStart: () => void
  /** Names the line that says what is missing. */
  readonly describedBy: string | undefined
}

/** Who does the task and what it may, and the start. */
export function WhoBar({ draft, plan, busy, onAttach, onStart, describedBy }: WhoBarProps) {
  // The button follows isStartOff, not isReady. A task that lacks only a folder is not ready, yet
  // its button can be pressed.
  const { agent, readiness } = draft
  const t = useTexts('code')
  // Holds a text key, not a text. While busy, 'newTask.starting' takes its place on the button.
  const start = plan.isOn ? 'newTask.startPlanning' : 'newTask.startTask'
  // The add menu gets a plan switch when planning is available or already on; without the second
  // case, a plan that became unavailable could not be switched off here. A blocked plan also turns
  // the start off, whatever readiness says. The effort select is left out where the agent has no
  // effortOptions.
  return (
    <div className="composer-tools new-task-who">
      <ComposerAddMenu
        disabled={busy}
        onAttach={onAttach}
        planMode={plan.isOn}
        onPlanChange={plan.isAvailable || plan.isOn ? plan.change : undefined}
      />
      <PermissionPicker
        value={agent.permission}
        disabled={busy}
        onChange={(permission) => agent.pick({ permission })}
      />
      <span className="grow" />
      <Select
        variant="quiet"
        ariaLabel={t('newTask.agentAriaLabel')}
        menuLabel={t('newTask.agentMenuLabel')}
        menuMinWidth={240}
        disabled={busy || agent.areEnginesLoading}
        loading={agent.areEnginesLoading}
        value={agent.engineId}
        options={agent.engineOptions}
        placeholder={t('newTask.agentMenuLabel')}
        onValueChange={(engineId) => agent.pick({ engineId })}
      />
      <ModelPicker
        ariaLabel={t('newTask.modelAriaLabel')}
        menuLabel={t('newTask.modelMenuLabel')}
        placeholder={t('newTask.modelPlaceholder')}
        emptyText={t('newTask.noModels')}
        disabled={busy || agent.modelOptions.length === 0}
        options={agent.modelOptions}
        value={agent.model}
        onOpenChange={(isOpen) => {
          // The models are read again on opening only; closing reports false and asks for nothing.
          if (isOpen) agent.refreshModels()
        }}
        onValueChange={(model) => {
          // An empty value is passed over, so the draft keeps the model it had.
          if (model) agent.pick({ model })
        }}
      />
      {agent.effortOptions && (
        <Select
          variant="quiet"
          ariaLabel={t('newTask.effortLabel')}
          placeholder={t('newTask.effortPlaceholder')}
          disabled={busy}
          value={agent.effort}
          options={agent.effortOptions}
          onValueChange={(effort) => agent.pick({ effort })}
        />
      )}
      <span className="new-task-start">
        <Button
          variant="primary"
          size="sm"
          busy={busy}
          disabled={readiness.isStartOff || plan.isBlocked}
          aria-describedby={describedBy}
          onClick={onStart}
        >
          {busy ? <Spinner /> : <Icon of="arrowUp" size={14} />}
          {t(busy ? 'newTask.starting' : start)}
        </Button>
      </span>
    </div>
  )
}
