import { useTexts } from '../../../lib/i18n'
import { usePassingTime } from '../../../lib/passing-time'
import { useStore } from '../../../lib/store'
import { isScheduleOf } from '../../lib/project-facts'
import type { ProjectRecord } from '../../lib/projects'
import { relativeTimeSigned } from '../../lib/relative-time'
import { scheduleState, scheduleStatusBadge } from '../../lib/schedules/status'
import { schedules } from '../../state/data/schedules'
import { openSchedule } from '../../state/navigation'
import { RailCard } from './RailCard'
import { RailRow } from './RailRow'
import './rail.css'

interface ScheduledRailSectionProps {
  readonly project: ProjectRecord
}

/** What runs by itself in a project. */
export function ScheduledRailSection({ project }: ScheduledRailSectionProps) {
  usePassingTime()
  const t = useTexts('shell')
  const chat = useTexts('chat')
  const projects = useTexts('projects')
  const own = useStore(schedules).filter((one) => isScheduleOf(one, project))
  return (
    <RailCard title={t('rail.scheduled.title')}>
      {own.length === 0 && <p className="rail-note">{t('rail.scheduled.empty')}</p>}
      {own.map((schedule) => (
        <RailRow
          key={schedule.id}
          icon="clock"
          title={schedule.title || chat('taskRows.scheduledTask')}
          // What rests has no next run, whatever time stands there.
          when={
            scheduleState(schedule) === 'active'
              ? relativeTimeSigned(schedule.nextRunAt)
              : projects(scheduleStatusBadge(schedule).label)
          }
          onOpen={() => openSchedule(schedule.id)}
        />
      ))}
    </RailCard>
  )
}
