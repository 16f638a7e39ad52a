/** What the first message of a task began from. */
import type { ChecklistStep } from '../onboarding/checklist'
import { matchOwnWorkPrompt } from './own-work'
import { OWN_WORK_ONBOARDING_PROMPT } from './own-work-jobs'
import { exampleSlug, sampleStartingText, stripModeInstruction } from './samples'
import { HABIT_TRACKER_START } from './samples/apps'

export type StartKind =
  | { readonly start_kind: 'free_text' }
  | { readonly start_kind: 'onboarding_step'; readonly example_id: string }
  | {
      readonly start_kind: 'own_work' | 'example'
      readonly example_id?: string
      /** What the person added. Null where nobody can tell. */
      readonly added_chars: number | null
    }

/** Asks in the person's name, and goes to the agent as it stands. */
export const CONNECT_APP_PROMPT =
  'Walk me through connecting my Google Drive, so that you can work with my real files. ' +
  'Once it is connected, help me pick a file with "Add files from Google Drive", ' +
  'do something useful with it, and show me what you found.'

/** The prompts that the first steps send by themselves. */
const STEP_PROMPTS: ReadonlyMap<string, string> = new Map([
  [OWN_WORK_ONBOARDING_PROMPT, 'bring-your-work'],
  [CONNECT_APP_PROMPT, 'connect-app'],
])

export function classifyStartKind(message: string): StartKind {
  const text = stripModeInstruction(message.trim()).trim()
  const ownWork = matchOwnWorkPrompt(text)
  if (ownWork) {
    const { job, added_chars } = ownWork
    const example_id = job ? exampleSlug(job.label) : undefined
    return { start_kind: 'own_work', ...(example_id && { example_id }), added_chars }
  }
  const step = STEP_PROMPTS.get(text)
  if (step) return { start_kind: 'onboarding_step', example_id: step }
  const sample = sampleStartingText(text)
  if (sample) {
    const added_chars = text.length - sample.prompt.length
    return { start_kind: 'example', example_id: exampleSlug(sample.label), added_chars }
  }
  return text.startsWith(HABIT_TRACKER_START)
    ? { start_kind: 'example', example_id: 'build-a-habit-tracker', added_chars: null }
    : { start_kind: 'free_text' }
}

/** The first steps that a sent message ticks off. */
export function checklistStepsOf(text: unknown): readonly ChecklistStep[] {
  if (typeof text !== 'string' || text.trim() === '') return []
  const isExample = sampleStartingText(text) !== null || text.startsWith(HABIT_TRACKER_START)
  return [
    ...(matchOwnWorkPrompt(text) ? (['bring-your-work'] as const) : []),
    ...(isExample ? (['see-it-work'] as const) : []),
  ]
}
