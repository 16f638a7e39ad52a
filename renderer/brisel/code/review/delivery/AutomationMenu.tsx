/*
 * Shows the switches of a task's delivery policy as a menu and stores each change on the server. A
 * flip shows at once through `wanted`, which covers the session's own policy until the writer
 * reports that the latest change has settled. The writer sends one request at a time and passes
 * over policies that were replaced while they waited.
 */
import { useState } from 'react'
import { oneAtATime } from '../../../../../shared/queues'
import { createLatest } from '../../../../lib/latest'
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon, Menu } from '../../../../ui'
import { codingApi } from '../../../api/coding/client'
import type { CodingSession, DeliveryPolicy } from '../../../api/coding/records/session'
import { tryTaskAction } from '../../data/task-actions'
import { DEFAULT_DELIVERY_POLICY } from './records'
import './delivery.css'

/**
 * Each pair joins a policy field to the name of its texts, where the same name with `Hint` added
 * gives the second line. `as const` keeps the literal names, from which PolicySwitch is derived.
 */
const OPTIONS = [
  ['fix_failing_checks', 'fixFailingChecks'],
  ['mark_ready_when_passing', 'markReady'],
  ['merge_when_approved', 'merge'],
  ['complete_source_after_merge', 'completeLinkedIssues'],
  ['archive_after_merge', 'archiveTask'],
] as const

type PolicySwitch = (typeof OPTIONS)[number][0]

/** Stores one policy after the other. Of those that wait, only the last counts. */
function createWriter(taskId: string) {
  const begin = createLatest()
  const inTurn = oneAtATime()
  /** @param onSettled by then the task itself tells what counts, also where the change was refused */
  return (policy: DeliveryPolicy, onSettled: () => void): void => {
    // Has to be taken at the time of the call, not inside the queued work, so that a newer call
    // outdates those still waiting.
    const isLatest = begin()
    const store = () => codingApi.updateDeliveryPolicy(taskId, policy)
    void inTurn(async () => {
      // Flip three switches while the first request is under way: the second policy is skipped
      // when its turn comes, and the third is sent. Nothing is lost, because each call carries the
      // whole policy and not just one field.
      if (isLatest()) await tryTaskAction(store, { reloadsList: true })
      // Asked again because another change may have come during the request. Settling for an
      // outdated one would drop `wanted` and make the switches jump back for a moment.
      if (isLatest()) onSettled()
    })
  }
}

interface AutomationMenuProps {
  readonly session: CodingSession
}

/** What the App may do for a task by itself. It can be stopped at any time, also while the agent works. */
export function AutomationMenu({ session }: AutomationMenuProps) {
  const t = useTexts('code')
  // Kept in state so that all renders share one queue. A writer made anew in each render would
  // know nothing of earlier changes. It stays bound to the session id of the first render.
  const [write] = useState(() => createWriter(session.id))
  const [wanted, setWanted] = useState<DeliveryPolicy | null>(null)
  const policy = wanted ?? session.delivery_policy ?? DEFAULT_DELIVERY_POLICY
  const flip = (field: PolicySwitch) => {
    // Built on the policy that is shown, so a second flip also carries the first, even if that one
    // is not stored yet.
    const next = { ...policy, [field]: !policy[field] }
    setWanted(next)
    write(next, () => setWanted(null))
  }
  return (
    <Menu
      width={264}
      align="end"
      ariaLabel={t('draftPullRequest.automationAriaLabel')}
      trigger={
        <Button variant="subtle" size="sm">
          {t('draftPullRequest.automation')}
          <Icon of="chevDown" size={12} />
        </Button>
      }
      items={[
        { heading: t('draftPullRequest.automation') },
        ...OPTIONS.map(([field, name]) => ({
          id: field,
          role: 'menuitemcheckbox' as const,
          aria: { 'aria-checked': policy[field] },
          keepOpen: true,
          label: (
            <span className="automation-option">
              {t(`draftPullRequest.automationOptions.${name}`)}
              <span className="deliver-second">
                {t(`draftPullRequest.automationOptions.${name}Hint`, {
                  count: policy.max_fix_attempts,
                })}
              </span>
            </span>
          ),
          hint: policy[field] ? <Icon of="check" size={14} /> : null,
          onClick: () => flip(field),
        })),
      ]}
    />
  )
}
