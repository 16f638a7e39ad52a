/*
 * Draws an installation step as a list row, with a sign for its state and a label in the page's
 * language. The label is looked up at each call, so it follows the language in effect at that
 * moment.
 */
import type { InstallStep } from '../../shared/ipc-records'
import { type PlainTextKey, sharedTranslator } from './i18n'

/**
 * `satisfies` makes the compiler refuse a status that has no sign here.
 */
export const INSTALL_STATUS_GLYPHS = {
  pending: '·',
  running: '▶',
  done: '✓',
  error: '✗',
  skipped: '−',
  warning: '!',
} as const satisfies Readonly<Record<InstallStep['status'], string>>

const INSTALL_STEP_LABEL_KEYS: ReadonlyMap<string, PlainTextKey<'setup'>> = new Map([
  ['xcode', 'install.steps.xcode'],
  ['git', 'install.steps.git'],
  ['uv', 'install.steps.uv'],
  ['brisel-server', 'install.steps.briselServer'],
  ['verify', 'install.steps.verify'],
  ['server', 'install.steps.server'],
])

/**
 * An id that is not in the table keeps the label that came with the step.
 */
export function installStepLabel({ id, label }: InstallStep): string {
  const key = INSTALL_STEP_LABEL_KEYS.get(id)
  return key ? sharedTranslator('setup')(key) : label
}

/**
 * A step with a `warning` counts neither as finished nor as failed.
 */
export const isStepFinished = ({ status }: InstallStep): boolean =>
  status === 'done' || status === 'skipped'

export const isStepFailed = ({ status }: InstallStep): boolean => status === 'error'

export function InstallStepRow({ step }: { readonly step: InstallStep }) {
  const { status } = step
  return (
    <li className="arc-quest-row" data-status={status}>
      <span className={`arc-quest-icon${status === 'running' ? ' arc-blink' : ''}`}>
        {INSTALL_STATUS_GLYPHS[status]}
      </span>
      {installStepLabel(step)}
    </li>
  )
}
