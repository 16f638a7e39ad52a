import type { ReactNode } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Button, Callout } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import { runTaskAction } from '../../data/task-actions'
import { refreshProjectActions } from '../../data/use-project-actions'
import { createKept } from '../kept'
import { useCanChange } from '../use-can-change'
import { DoneLine } from './DoneLine'
import './deliver.css'

type CheckResult =
  | { readonly kind: 'ran'; readonly total: number; readonly failed: number }
  /** The project has none, even now. */
  | { readonly kind: 'unset'; readonly runActions: number }

const results = createKept<CheckResult | null>(null)

async function runChecks(taskId: string): Promise<CheckResult> {
  const checks = await runTaskAction(() => codingApi.validate(taskId))
  const failed = checks.filter(({ return_code: code }) => code !== 0).length
  return { kind: 'ran', total: checks.length, failed }
}

/** A task keeps the commands that its project had when it began. */
async function adoptCommands(taskId: string): Promise<CheckResult> {
  const commands = await runTaskAction(() => codingApi.refreshProjectCommands(taskId))
  // The bar of the task offers them from then on. What was adopted stays so where it can't be read.
  await refreshProjectActions().catch(() => undefined)
  if (commands.validate_count > 0) return runChecks(taskId)
  return { kind: 'unset', runActions: commands.run_count }
}

interface ProjectChecksProps {
  readonly taskId: string
}

/** Runs the checks that the project's settings name. */
export function ProjectChecks({ taskId }: ProjectChecksProps) {
  const t = useTexts('code')
  const canChange = useCanChange(taskId)
  const [result, setResult] = results.useKept(taskId)
  // After a failure the last result stays, and the panel says why.
  const show = (work: Promise<CheckResult>) => void work.then(setResult, () => undefined)
  return (
    <section>
      <div className="deliver-head">
        <h3>{t('reviewPanel.checks.title')}</h3>
        <Button size="sm" disabled={!canChange} onClick={() => show(runChecks(taskId))}>
          {t('reviewPanel.checks.run')}
        </Button>
      </div>
      {result && (
        <Result
          result={result}
          adopt={
            <Button size="sm" disabled={!canChange} onClick={() => show(adoptCommands(taskId))}>
              {t('reviewPanel.checks.adopt')}
            </Button>
          }
        />
      )}
    </section>
  )
}

interface ResultProps {
  readonly result: CheckResult
  /** Takes the commands that the project has now. */
  readonly adopt: ReactNode
}

function Result({ result, adopt }: ResultProps) {
  const t = useTexts('code')
  if (result.kind === 'unset') {
    const count = result.runActions
    const words = count > 0 ? 'noValidationCommands' : 'noCommands'
    return <Callout actions={adopt}>{t(`reviewPanel.checks.${words}`, { count })}</Callout>
  }
  const { total, failed } = result
  if (total === 0) return <Callout actions={adopt}>{t('reviewPanel.checks.none')}</Callout>
  if (failed === 0) return <DoneLine>{t('reviewPanel.checks.passed', { count: total })}</DoneLine>
  return <Callout variant="danger">{t('reviewPanel.checks.failed', { failed, total })}</Callout>
}
