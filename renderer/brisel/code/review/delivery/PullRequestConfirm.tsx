/*
 * Asks for a yes before a pull request is marked ready, merged or has a thread resolved, then
 * sends the request. The parent sets `asked` to open the dialog. The plan is passed along so that
 * a merge is judged by the present state and not by the one at the click.
 */
import { useTexts } from '../../../../lib/i18n'
import { useLast } from '../../../../lib/use-last'
import { codingApi } from '../../../api/coding/client'
import type { DeliveryPlan } from '../../../api/coding/records/review'
import { runTaskAction } from '../../data/task-actions'
import { ConfirmRequest } from '../ConfirmRequest'
import type { PullRequestAct } from './PullRequestCard'
import { canMerge, type DeliveryItem } from './records'

/** What the person wants of a pull request, and has not confirmed yet. */
export interface AskedPullRequest {
  readonly item: DeliveryItem
  readonly act: PullRequestAct
  /**
   * Undefined for 'ready' and 'merge', which concern the whole pull request.
   */
  readonly threadId: string | undefined
}

interface PullRequestConfirmProps {
  readonly taskId: string
  readonly asked: AskedPullRequest | null
  readonly plan: DeliveryPlan | undefined
  readonly onDone: () => void
  readonly onClose: () => void
}

/**
 * The middle part of the text keys: 'merge' leads to 'draftPullRequest.mergeConfirm.title'.
 */
const WORDS = {
  ready: 'readyConfirm',
  merge: 'mergeConfirm',
  resolve_thread: 'resolveConfirm',
} as const

/** Nothing is done on GitHub before somebody has said yes to it. */
export function PullRequestConfirm(props: PullRequestConfirmProps) {
  const { taskId, asked, plan, onDone, onClose } = props
  const t = useTexts('code')
  const shown = useLast(asked)
  if (!shown) return null
  const { item, act, threadId } = shown
  // `item` is as old as the click, so the status is looked up again by folder. If the folder or
  // its status is gone, a merge counts as stale. The other acts are not tested.
  const now = plan?.items.find(({ folder_id: id }) => id === item.folder_id)?.pull_request_status
  // Somebody may have objected since the question was asked.
  const isStale = act === 'merge' && (!now || !canMerge(now))
  const words = `draftPullRequest.${WORDS[act]}` as const
  const name = item.folder_name || t('draftPullRequest.readyConfirm.pullRequest')
  const send = async () => {
    const { external_url: target_url = '', connection_name = null } = item
    const request = { action: act, target_url, connection_name, thread_id: threadId } as const
    try {
      await runTaskAction(
        () => codingApi.pullRequestAction(taskId, { ...request, confirmed: true }),
        { reloadsList: true },
      )
    } finally {
      // Runs after a failure as well, so the parent hears of either end. There is no catch, so the
      // error still reaches the caller.
      onDone()
    }
  }
  return (
    <ConfirmRequest
      taskId={taskId}
      open={asked !== null}
      isStale={isStale}
      title={t(`${words}.title`, { name })}
      message={t(`${words}.message`)}
      confirmLabel={t(`${words}.confirm`)}
      onConfirm={send}
      onClose={onClose}
    />
  )
}
