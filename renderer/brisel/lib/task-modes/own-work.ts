/** Messages that bring something of the person's own. */
import { OWN_WORK_INSTRUCTION, OWN_WORK_LEAD } from '../../../../shared/own-work'
import { OWN_WORK_JOBS } from './own-work-jobs'
import type { TaskSample } from './samples/types'

export const ownWorkJobOf = (text: string): TaskSample | null =>
  OWN_WORK_JOBS.find(({ prompt }) => text.trim().startsWith(prompt)) ?? null

/** What the person adds to a job, or all that they wrote. */
export const ownMaterialOf = (text: string): string =>
  text
    .trim()
    .slice(ownWorkJobOf(text)?.prompt.length ?? 0)
    .trim()

/** Whether there is something to work on: a job alone has no material. */
export const hasOwnMaterial = (text: string, attachments = 0): boolean =>
  attachments > 0 || /[\p{L}\p{N}\p{S}]/u.test(ownMaterialOf(text))

export function composeOwnWorkMessage(text: string): string {
  const head = `${ownWorkJobOf(text)?.prompt ?? OWN_WORK_LEAD} ${OWN_WORK_INSTRUCTION}`
  const material = ownMaterialOf(text)
  return material === '' ? head : `${head}\n\n${material}`
}

export interface OwnWorkMatch {
  readonly job: TaskSample | null
  /** How much material follows. */
  readonly added_chars: number
}

/** Reads such a message back. */
export function matchOwnWorkPrompt(text: string): OwnWorkMatch | null {
  const heads = [null, ...OWN_WORK_JOBS].map((job) => ({
    job,
    head: `${job?.prompt ?? OWN_WORK_LEAD} ${OWN_WORK_INSTRUCTION}`,
  }))
  const found = heads.find(({ head }) => text.startsWith(head))
  return found ? { job: found.job, added_chars: text.slice(found.head.length).trim().length } : null
}
