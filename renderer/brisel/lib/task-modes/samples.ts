/** Finds the samples again in what people write and send. */
import { ownWorkJobOf } from './own-work'
import { OWN_WORK_ONBOARDING_PROMPT } from './own-work-jobs'
import { TASK_MODES, type TaskMode, type TaskSample } from './task-modes'

interface FoundSample {
  readonly mode: TaskMode
  readonly sample: TaskSample
}

const ALL: readonly FoundSample[] = TASK_MODES.flatMap((mode) =>
  mode.samples.map((sample) => ({ mode, sample })),
)

export const promptWords = (text: string): ReadonlySet<string> =>
  new Set(text.toLowerCase().match(/[a-z\d']+/g))

/** A sample that people write into is known by half of its words. */
export function plainSampleMatches(sample: TaskSample, text: string): boolean {
  const words = promptWords(sample.prompt)
  const kept = promptWords(text)
  const shared = [...words].filter((word) => kept.has(word)).length
  return words.size > 0 && shared / words.size >= 0.5
}

export const sampleStartingText = (text: string): TaskSample | null =>
  ALL.find(({ sample }) => text.trim().startsWith(sample.prompt))?.sample ?? null

export const sampleWithPrompt = (text: string): FoundSample | null =>
  ALL.find(({ sample }) => sample.prompt === text) ?? null

/** Names a sample in links and figures. */
export const exampleSlug = (label: string): string =>
  label
    .toLowerCase()
    .replace(/[^a-z\d]+/g, '-')
    .replace(/^-|-$/g, '')

export const findSampleBySlug = (modeId: string, slug: string): FoundSample | null =>
  ALL.find(({ mode, sample }) => mode.id === modeId && exampleSlug(sample.label) === slug) ?? null

/** Whether a text is the app's own and holds nothing that the person wrote. */
export function isStockPrompt(text: string): boolean {
  const trimmed = text.trim()
  return (
    trimmed === OWN_WORK_ONBOARDING_PROMPT ||
    sampleWithPrompt(trimmed) !== null ||
    ownWorkJobOf(trimmed)?.prompt === trimmed
  )
}

export type ModeLine = 'example' | 'appended' | 'replaced_example'

/** Tells the agent which kind of result is wanted, unless the text is a sample that says so. */
export function applyTaskModeInstruction(
  mode: TaskMode | null,
  text: string,
  placedSample: TaskSample | null = null,
): { readonly text: string; readonly modeLine: ModeLine | null } {
  if (!mode || mode.instruction === '') return { text, modeLine: null }
  if (placedSample && !isStillThere(placedSample, text)) {
    return { text, modeLine: 'replaced_example' }
  }
  const isModesOwn = placedSample?.plain && mode.samples.includes(placedSample)
  if (isModesOwn || isSampleOf(mode, text.trim())) return { text, modeLine: 'example' }
  return { text: `${text}\n\n${mode.instruction}`, modeLine: 'appended' }
}

const isStillThere = (sample: TaskSample, text: string): boolean =>
  sample.plain ? plainSampleMatches(sample, text) : text.includes(sample.prompt)

const isSampleOf = ({ samples }: TaskMode, text: string): boolean =>
  samples.some(({ prompt, plain }) => (plain ? text.startsWith(prompt) : text === prompt))

export function stripModeInstruction(text: string): string {
  const end = TASK_MODES.map(({ instruction }) => `\n\n${instruction}`).find((line) =>
    text.endsWith(line),
  )
  return end ? text.slice(0, -end.length) : text
}
