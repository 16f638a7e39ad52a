/*
 * Renders the tasks of a project as one list in which runs of a schedule share a row. Tasks and
 * listed schedules are combined into entries, and these entries feed the heading's count, the
 * empty state, the column sizer and the rows. The project column is left out everywhere, as all
 * rows belong to the same one.
 */
import { useMemo } from 'react'
import { useTexts } from '../../../lib/i18n'
import { PixelSprite } from '../../../ui'
import type { TaskRecord } from '../../lib/turn/types'
import { useListedSchedules } from '../../state/data/schedules'
import { useRunning } from '../../state/store/work'
import { CollectionContainer } from '../collection/CollectionContainer'
import { CollectionSection } from '../collection/CollectionSection'
import { LongList } from '../collection/LongList'
import { groupTasksBySchedule, isEntryRunning, keyOfEntry } from './task-entries'
import { ScheduledTaskRow, TaskColumns, TaskRow } from './TaskRow'

interface ProjectTaskListProps {
  readonly tasks: readonly TaskRecord[]
}

/** The tasks of one project, in the order in which they are given. */
export function ProjectTaskList({ tasks }: ProjectTaskListProps) {
  const t = useTexts('chat')
  const scheduled = useListedSchedules()
  const isRunning = useRunning()
  // Regrouped only when either array changes identity, so a change in what is running does not
  // repeat the work. A schedule with several runs counts as one entry in the heading.
  const entries = useMemo(() => groupTasksBySchedule(tasks, scheduled), [tasks, scheduled])
  return (
    <CollectionSection
      className="has-columns project-tasks"
      title={t('taskList.title')}
      description={`· ${entries.length}`}
    >
      <CollectionContainer
        total={entries.length}
        shown={entries.length}
        empty={{
          icon: <PixelSprite name="vekko" size={48} />,
          title: t('taskList.emptyTitle'),
          description: t('taskList.emptyDescription'),
        }}
      >
        <TaskColumns hasRunning={entries.some((entry) => isEntryRunning(entry, isRunning))} />
        <LongList items={entries}>
          {(entry) =>
            entry.kind === 'task' ? (
              <TaskRow key={keyOfEntry(entry)} task={entry.task} />
            ) : (
              <ScheduledTaskRow key={keyOfEntry(entry)} group={entry} />
            )
          }
        </LongList>
      </CollectionContainer>
    </CollectionSection>
  )
}
