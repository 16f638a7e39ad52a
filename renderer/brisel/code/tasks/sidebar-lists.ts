/** What the sidebar of the workspace for code lists, and in which order. */
import {
  codeTaskProjectLabel,
  compareCodeTasks,
  matchesCodeTaskQuery,
  type CodeTaskNavigation,
} from '../../lib/code-tasks/list'
import type { CodeTask } from '../../lib/code-tasks/status'

interface TaskGroup<Task> {
  /** The project's; empty for the one list without projects. */
  readonly label: string
  readonly tasks: readonly Task[]
}

interface SidebarLists<Task> {
  readonly pinned: readonly Task[]
  readonly groups: readonly TaskGroup<Task>[]
  readonly archived: readonly Task[]
}

export function sidebarLists<Task extends CodeTask>(
  tasks: readonly Task[],
  query: string,
  { organization, sortOrder }: CodeTaskNavigation,
): SidebarLists<Task> {
  // The query narrows the pinned, grouped and archived lists alike, since all three derive from
  // this one.
  const found = tasks.filter((task) => matchesCodeTaskQuery(task, query))
  // toSorted makes a copy, so the caller's array keeps its order. The filters below preserve this
  // order, so pinned tasks and groups need no sorting of their own.
  const active = found
    .filter(({ archived }) => !archived)
    .toSorted((one, other) => compareCodeTasks(one, other, sortOrder))
  // Pinned tasks are taken out here, or they would show a second time under their project.
  const others = active.filter(({ pinned }) => !pinned)
  // Groups stand in the order in which their labels first occur: sorted tasks labelled Shop, Till,
  // Shop give Shop with two tasks, then Till with one. Without projects there is one unnamed
  // group, or none if it would be empty. Archived tasks go by 'updated' whatever sortOrder says,
  // and a pin does not lift them out.
  return {
    pinned: active.filter(({ pinned }) => pinned),
    groups:
      organization === 'project'
        ? [...new Set(others.map(codeTaskProjectLabel))].map((label) => ({
            label,
            tasks: others.filter((task) => codeTaskProjectLabel(task) === label),
          }))
        : [{ label: '', tasks: others }].filter((group) => group.tasks.length > 0),
    archived: found
      .filter(({ archived }) => archived)
      .toSorted((one, other) => compareCodeTasks(one, other, 'updated')),
  }
}
