/*
 * Holds the form of one scheduled task, new or existing, and saves it. The fields pass partial
 * changes to the kept form; saving checks it against the run preview, then lets submit build the
 * body and send it. Only a save that succeeds, or closing the dialog, drops the draft, so a
 * failure leaves everything in place for another try. The same dialog serves both cases, and
 * `edited` decides the texts, the starting values and whether a trial run is offered.
 */
import { useState } from 'react'
import { useKeptForm } from '../../../lib/drafts/use-kept-form'
import { requestNotificationPermission } from '../../../lib/page/desktop-notifications'
import { isTouch } from '../../../lib/page/touch'
import { brandProductName } from '../../../lib/product-name'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { Button, FormField, Input, Textarea } from '../../../ui'
import { isRunnableProject } from '../../lib/projects'
import type { DialogProps } from '../../state/dialogs'
import { projects, selectedRunnableProject } from '../../state/store/projects'
import { agentLabel } from '../../state/store/server'
import { FormDialog } from '../common/FormDialog'
import { CadenceFields } from './CadenceFields'
import { ConnectionChoices } from './ConnectionChoices'
import { ProjectChoice, ScheduleModelChoice } from './ProjectAndModel'
import {
  formOfSchedule,
  newScheduleForm,
  scheduleRunPreview,
  WRITTEN_FIELDS,
  type ScheduleContext,
  type ScheduleForm,
  type ScheduleTaskOptions,
} from './schedule-form'
import { bodyOnNewest, useScheduleSubmit } from './use-schedule-submit'
import './schedule-task.css'

/** Of a prompt, as far as it tells one draft from another. */
const NAME_LENGTH = 80

type ScheduleTaskModalProps = DialogProps & ScheduleTaskOptions

/** Makes or changes a scheduled task. */
export function ScheduleTaskModal({ open, onClose, ...options }: ScheduleTaskModalProps) {
  const { edited } = options
  const t = useTexts('projects')
  const agent = brandProductName(useStore(agentLabel))
  // Drafts are told apart by the id of the edited schedule, or else by the first 80 characters of
  // the prompt the dialog was opened with, not the one being typed. `from` is the base against
  // which bodyOnNewest later finds the person's own changes.
  const { from, form, change, isChanged, forget } = useKeptForm<ScheduleForm>(
    `schedule ${edited?.id ?? options.prompt?.slice(0, NAME_LENGTH) ?? ''}`,
    () => (edited ? formOfSchedule(edited) : newScheduleForm(options.prompt)),
    WRITTEN_FIELDS,
  )
  // Read once, by the state's initialiser. Selecting another project elsewhere while the dialog is
  // open therefore doesn't move a new schedule.
  const [defaultProject] = useState(() => options.projectId ?? selectedRunnableProject()?.id)
  const [error, setError] = useState('')
  const { submit, busy } = useScheduleSubmit(options)
  const context: ScheduleContext = {
    edited,
    projects: useStore(projects).filter(isRunnableProject),
    defaultProject,
  }
  // Serves both a finished save and a cancel. It must not run after a failed save, or the text
  // would be lost.
  const end = () => {
    forget()
    onClose()
  }

  const save = async (runOnce: boolean) => {
    // Worked out at the moment of saving, so a time that was still ahead when it was typed but has
    // passed since counts as missing.
    const [firstRun] = scheduleRunPreview(form, edited)
    const missing = missingIn(form, firstRun)
    // missingIn names a problem whenever there is no first run. The second test is there for the
    // types: below it, firstRun is a number.
    if (missing || firstRun === undefined) {
      return setError(missing ? t(`scheduleTaskModal.${missing}`, { agent }) : '')
    }
    setError('')
    // Not awaited, so the save doesn't hang on the answer.
    void requestNotificationPermission()
    try {
      // The body is made inside submit and not before it. For an edit that includes reloading the
      // schedules, which is thus covered by `busy` and by the guard against a second press. If the
      // reload or the request fails, end() is skipped.
      await submit(() => bodyOnNewest([from, form], firstRun, context), { runOnce })
      end()
    } catch (failure) {
      setError(messageOf(failure, t('scheduleTaskModal.errorSave')))
    }
  }

  return (
    <FormDialog
      open={open}
      size="md"
      title={t(edited ? 'scheduleTaskModal.editTitle' : 'scheduleTaskModal.createTitle')}
      subtitle={
        edited
          ? t('scheduleTaskModal.editSubtitle')
          : t(`scheduleTaskModal.createSubtitle${host.isWeb ? 'Web' : 'Desktop'}`, { agent })
      }
      isBusy={busy}
      error={error}
      unsaved={isChanged}
      cancelLabel={t('scheduleTaskModal.cancel')}
      onClose={end}
      otherAction={
        !edited && (
          <Button disabled={busy} onClick={() => void save(true)}>
            {t('scheduleTaskModal.saveAndRunOnce')}
          </Button>
        )
      }
      submitLabel={t(
        busy
          ? 'scheduleTaskModal.saving'
          : edited
            ? 'scheduleTaskModal.saveChanges'
            : 'scheduleTaskModal.schedule',
      )}
      submitIcon={edited ? undefined : 'plus'}
      onSubmit={() => save(false)}
    >
      <FormField optional label={t('scheduleTaskModal.name')}>
        <Input
          placeholder={t('scheduleTaskModal.namePlaceholder')}
          value={form.title}
          onChange={(title) => change({ title })}
        />
      </FormField>
      <FormField label={t('scheduleTaskModal.promptLabel', { agent })}>
        <Textarea
          rows={4}
          ref={focusField}
          placeholder={t('scheduleTaskModal.promptPlaceholder', { agent })}
          value={form.prompt}
          onChange={(prompt) => change({ prompt })}
        />
      </FormField>
      <CadenceFields form={form} edited={edited} onChange={change} />
      <div className="schedule-columns">
        <ProjectChoice form={form} context={context} onChange={change} />
        <ScheduleModelChoice form={form} onChange={change} />
      </div>
      <ConnectionChoices form={form} onChange={change} />
    </FormDialog>
  )
}

/** What it should do comes first, though its name stands above. People go on at its end. */
function focusField(field: HTMLTextAreaElement | null): void {
  // Focus would raise the on-screen keyboard on touch devices. As a function of the module this
  // ref keeps its identity, so React calls it on mount and, with null, on unmount. Written inline,
  // it would run after each render and throw the caret to the end while people type.
  if (isTouch()) return
  field?.focus()
  field?.setSelectionRange(field.value.length, field.value.length)
}

/**
 * Gives the last part of a text key, or null if the form can be saved. The order matters: a weekly
 * form without days is told to pick days before the missing run is looked at, which would only
 * yield the vaguer 'errorPickTime'.
 */
function missingIn({ prompt, cadence, days }: ScheduleForm, firstRun: number | undefined) {
  if (prompt.trim() === '') return 'errorNoPrompt'
  if (cadence === 'weekly' && days.length === 0) return 'errorPickDays'
  if (firstRun !== undefined) return null
  return cadence === 'once' ? 'errorPickFutureTime' : 'errorPickTime'
}
