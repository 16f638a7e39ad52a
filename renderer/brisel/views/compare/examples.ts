/** Whole pieces of work that show how models differ. */
import { sharedTranslator } from '../../../lib/i18n'
import type { TaskModeIcon } from '../../lib/task-modes/task-modes'

/**
 * The keys serve as example ids and as part of the text keys below, so a new entry needs its three
 * texts too. Their order is the order of the result.
 */
const ICONS = {
  website: 'appWindow',
  games: 'gamepad',
  visualization: 'chartColumn',
  spreadsheet: 'table',
  research: 'telescope',
  slides: 'presentation',
  reasoning: 'brain',
  writing: 'edit',
} as const satisfies Readonly<Record<string, TaskModeIcon>>

type ExampleId = keyof typeof ICONS

/**
 * Texts are looked up on each call. The form for a new comparison fills in a prompt from here and
 * later finds the example again by comparing that prompt with the text.
 */
export function compareExamples() {
  const t = sharedTranslator('artifacts')
  return (Object.keys(ICONS) as readonly ExampleId[]).map((id) => ({
    id,
    icon: ICONS[id],
    pillLabel: t(`compare.examples.${id}.pillLabel`),
    hint: t(`compare.examples.${id}.hint`),
    prompt: t(`compare.examples.${id}.prompt`),
  }))
}
