/*
 * Shows the onboarding steps in the sidebar as a foldable list with a progress bar. The shared
 * onboarding state decides what appears: nothing once dismissed, a closing card when all is done,
 * otherwise one row for each step. Whether the list is folded is local state, mirrored in storage
 * so that it outlasts the component. Both the close button and the closing card end in
 * `dismissChecklist`.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { readStored, writeStored } from '../../../lib/storage'
import { Button, Icon, IconButton, ProgressBar } from '../../../ui'
import { dismissChecklist, type ChecklistStep } from '../../lib/onboarding/checklist'
import { startChecklistStep, useOnboardingChecklist } from '../../state/onboarding'
import './checklist.css'

const COLLAPSED_KEY = 'vekko.onboarding.sidebarCollapsed'
/**
 * Ties the fold button's `aria-controls` to the steps, so the two must share this id.
 */
const STEPS_ID = 'onboarding-sidebar-steps'

/** The first steps of somebody new, until they put them away. */
export function OnboardingChecklist() {
  const t = useTexts('setup')
  const { steps, isComplete, completedCount, total, allDone, dismissed } = useOnboardingChecklist()
  // The stored value is read once, on mount. Anything but the text 'true', a missing entry
  // included, leaves the list unfolded.
  const [isCollapsed, setCollapsed] = useState(() => readStored(COLLAPSED_KEY) === 'true')
  // Dismissal is tested before completion, or the closing card would come back after being put
  // away. The hooks stand above these returns because React needs them in the same order on every
  // render.
  if (dismissed) return null
  if (allDone) return <ChecklistDoneCard />
  const toggle = () => {
    // Both lines use the value from this render, so the state and the storage get the same new
    // value.
    setCollapsed(!isCollapsed)
    writeStored(COLLAPSED_KEY, String(!isCollapsed))
  }
  // A folded list stays in the document but is inert, so its rows take neither focus nor clicks.
  return (
    <section className="first-steps" aria-label={t('checklist.title')}>
      <header>
        <button
          type="button"
          className="first-steps-head"
          aria-expanded={!isCollapsed}
          aria-controls={STEPS_ID}
          onClick={toggle}
        >
          <span>{t('checklist.title')}</span>
          <span className="num">
            {completedCount}/{total}
          </span>
          <Icon of="chevDown" size={12} />
        </button>
        <IconButton
          of="close"
          size="xs"
          label={t('checklist.closeAriaLabel')}
          tooltip={t('checklist.close')}
          onClick={dismissChecklist}
        />
      </header>
      <div id={STEPS_ID} className="first-steps-fold" inert={isCollapsed}>
        <div>
          <ProgressBar value={completedCount / total} label={t('checklist.title')} />
          {steps.map((step) => (
            <ChecklistStepRow key={step} step={step} isDone={isComplete(step)} />
          ))}
        </div>
      </div>
    </section>
  )
}

interface ChecklistStepRowProps {
  readonly step: ChecklistStep
  readonly isDone: boolean
}

function ChecklistStepRow({ step, isDone }: ChecklistStepRowProps) {
  const t = useTexts('setup')
  // `aria-disabled` keeps a finished row focusable and does not stop clicks by itself, so the
  // handler has to check `isDone` too.
  return (
    <button
      type="button"
      className="first-step"
      data-done={isDone || undefined}
      aria-disabled={isDone || undefined}
      onClick={() => void (isDone || startChecklistStep(step))}
    >
      <ChecklistTick isDone={isDone} />
      <span className="name">{t(`checklist.steps.${step}.title`)}</span>
      <span className="second">{t(`checklist.steps.${step}.description`)}</span>
    </button>
  )
}

/**
 * `|| undefined` drops the attribute when the step is open; a plain false would be written out as
 * "false".
 */
const ChecklistTick = ({ isDone }: Pick<ChecklistStepRowProps, 'isDone'>) => (
  <span className="checkbox" data-checked={isDone || undefined}>
    {isDone && <Icon of="check" size={12} />}
  </span>
)

function ChecklistDoneCard() {
  const t = useTexts('setup')
  return (
    <section className="first-steps is-finished">
      <Icon of="done" size={28} />
      <p>{t('checklist.completeHeading')}</p>
      <Button block onClick={dismissChecklist}>
        {t('checklist.close')}
      </Button>
    </section>
  )
}
