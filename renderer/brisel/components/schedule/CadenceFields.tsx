import { useId, useState } from 'react'
import { currentUiLocale, useTexts, type PlainTextKey } from '../../../lib/i18n'
import { IconButton, Input, Select } from '../../../ui'
import { weekdayInitial, weekdayName } from '../../lib/dates/display-locale'
import { formatRunTime } from '../../lib/dates/formats'
import { timeZoneChoices, timeZoneLabel } from '../../lib/dates/zones'
import { LAST_WEEK } from '../../lib/dates/calendar'
import { isInterval, WEEKDAY_ORDER } from '../../lib/schedules/cadence'
import { describeCadence, SCHEDULE_CADENCE_OPTIONS } from '../../lib/schedules/cadence-text'
import { missedRunCopy, missedRunLabel } from '../../lib/schedules/missed-runs'
import type { ScheduleRecord } from '../../lib/schedules/schedule'
import { scheduleRunPreview, type ScheduleForm } from './schedule-form'
import './schedule-task.css'

interface FormPartProps {
  readonly form: ScheduleForm
  readonly onChange: (change: Partial<ScheduleForm>) => void
}

interface CadenceFieldsProps extends FormPartProps {
  readonly edited: ScheduleRecord | undefined
}

/** When it runs, and below that what this comes to. */
export function CadenceFields({ form, edited, onChange }: CadenceFieldsProps) {
  const t = useTexts('projects')
  const id = useId()
  return (
    <fieldset className="field" aria-labelledby={id}>
      <div className="cadence-head">
        <span id={id} className="field-label">
          {t('scheduleTaskModal.when')}
        </span>
        <IconButton
          of="info"
          size="xs"
          label={missedRunLabel()}
          tooltip={missedRunCopy(form.cadence)}
        />
      </div>
      <div className="cadence">
        <Select
          ariaLabel={t('scheduleTaskModal.howOften')}
          value={form.cadence}
          options={Object.entries(SCHEDULE_CADENCE_OPTIONS).map(([value, key]) => ({
            value,
            label: t(`scheduleTaskModal.cadence.${key}`),
          }))}
          onValueChange={(cadence) => onChange({ cadence })}
        />
        <DayFields form={form} onChange={onChange} />
        <span>
          {t(isInterval(form.cadence) ? 'scheduleTaskModal.atMinute' : 'scheduleTaskModal.at')}
        </span>
        <Input
          type="time"
          lang={currentUiLocale()}
          aria-label={t('scheduleTaskModal.time')}
          value={form.time}
          onChange={(time) => onChange({ time })}
        />
        <ZoneField form={form} edited={edited} onChange={onChange} />
      </div>
      <Summary form={form} edited={edited} />
    </fieldset>
  )
}

function ZoneField({ form, edited, onChange }: CadenceFieldsProps) {
  const t = useTexts('projects')
  const zones = timeZoneChoices(edited?.timezone)
  if (zones.length === 1) return <span>{timeZoneLabel(form.timezone)}</span>
  return (
    <Select
      ariaLabel={t('scheduleTaskModal.timeZone')}
      value={form.timezone}
      options={zones.map((zone) => ({ value: zone, label: timeZoneLabel(zone) }))}
      onValueChange={(timezone) => onChange({ timezone })}
    />
  )
}

function whyNoRuns({ cadence, days }: ScheduleForm) {
  if (cadence === 'once') return 'timePassed'
  return cadence === 'weekly' && days.length === 0 ? 'errorPickDays' : 'errorPickTime'
}

function Summary({ form, edited }: Omit<CadenceFieldsProps, 'onChange'>) {
  const t = useTexts('projects')
  const [now] = useState(Date.now)
  const next = scheduleRunPreview(form, edited)
  const runs = next.map((run) => formatRunTime(run, now, form.timezone)).join(' · ')
  return (
    <p className="cadence-summary" aria-live="polite">
      {t('scheduleDetail.sentence', {
        when: describeCadence(form),
        zone: timeZoneLabel(form.timezone),
      })}
      <small>
        {next.length > 0
          ? t('scheduleTaskModal.nextRuns', { count: next.length, runs })
          : t(`scheduleTaskModal.${whyNoRuns(form)}`)}
      </small>
    </p>
  )
}

/** On which days, for the cadences that leave that open. */
function DayFields({ form, onChange }: FormPartProps) {
  const t = useTexts('projects')
  switch (form.cadence) {
    case 'weekly':
      return <ScheduleWeekdayToggles days={form.days} onChange={(days) => onChange({ days })} />
    case 'monthly':
      return <MonthFields form={form} onChange={onChange} />
    case 'once':
      return (
        <Input
          type="date"
          lang={currentUiLocale()}
          aria-label={t('scheduleTaskModal.date')}
          value={form.date}
          onChange={(date) => onChange({ date })}
        />
      )
    default:
      return null
  }
}

interface ScheduleWeekdayTogglesProps {
  readonly days: readonly number[]
  readonly onChange: (days: readonly number[]) => void
}

function ScheduleWeekdayToggles({ days, onChange }: ScheduleWeekdayTogglesProps) {
  const t = useTexts('projects')
  return (
    <fieldset className="cadence-days" aria-label={t('scheduleTaskModal.daysOfWeek')}>
      {WEEKDAY_ORDER.map((day) => {
        const isOn = days.includes(day)
        return (
          <button
            key={day}
            type="button"
            aria-pressed={isOn}
            aria-label={weekdayName(day)}
            title={weekdayName(day)}
            onClick={() => onChange(isOn ? days.filter((one) => one !== day) : [...days, day])}
          >
            {weekdayInitial(day)}
          </button>
        )
      })}
    </fieldset>
  )
}

const MONTH_WEEKS: readonly (readonly [number, PlainTextKey<'projects'>])[] = [
  [1, 'scheduleTaskModal.monthBy.week1'],
  [2, 'scheduleTaskModal.monthBy.week2'],
  [3, 'scheduleTaskModal.monthBy.week3'],
  [4, 'scheduleTaskModal.monthBy.week4'],
  [LAST_WEEK, 'scheduleTaskModal.monthBy.weekLast'],
]
const DAY = 'day'
const LONGEST_MONTH = 31

function MonthFields({ form, onChange }: FormPartProps) {
  const t = useTexts('projects')
  const isByWeekday = form.monthBy === 'weekday'
  return (
    <>
      <Select
        ariaLabel={t('scheduleTaskModal.monthBy.label')}
        value={isByWeekday ? String(form.week) : DAY}
        options={[
          { value: DAY, label: t('scheduleTaskModal.monthBy.day') },
          { separator: true },
          ...MONTH_WEEKS.map(([week, key]) => ({ value: String(week), label: t(key) })),
        ]}
        onValueChange={(by) =>
          onChange(by === DAY ? { monthBy: 'day' } : { monthBy: 'weekday', week: Number(by) })
        }
      />
      {isByWeekday ? (
        <Select
          ariaLabel={t('scheduleTaskModal.dayOfWeek')}
          value={String(form.weekday)}
          options={WEEKDAY_ORDER.map((day) => ({ value: String(day), label: weekdayName(day) }))}
          onValueChange={(day) => onChange({ weekday: Number(day) })}
        />
      ) : (
        <Select
          ariaLabel={t('scheduleTaskModal.dayOfMonth')}
          value={String(form.monthDay)}
          options={Array.from({ length: LONGEST_MONTH }, (_, at) => ({
            value: String(at + 1),
            label: at + 1,
          }))}
          onValueChange={(day) => onChange({ monthDay: Number(day) })}
        />
      )}
    </>
  )
}
