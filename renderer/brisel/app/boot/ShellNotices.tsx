/*
 * Draws two notices about the support of the desktop shell, both in the same frame. Shared derive
 * functions turn the verdict into words, or into nothing, and then no notice is drawn. The first
 * offers an update action that goes to the host; the second can, for some verdicts, be dismissed
 * for good through local storage.
 */
import { useState, type ReactNode } from 'react'
import { SHELL_DOWNLOAD_PAGE } from '../../../../shared/updates/release-feed'
import {
  deriveShellOsCappedNotice,
  deriveShellTooOldNotice,
  type ShellSupportVerdict,
  type ShellUpdateAction,
} from '../../../../shared/updates/shell-support'
import type { ShellUpdateSnapshot } from '../../../../shared/ipc-records'
import { useTexts } from '../../../lib/i18n'
import { readStored, writeStored } from '../../../lib/storage'
import { host } from '../../../platform/host'
import { Button, Callout, IconButton } from '../../../ui'
import './boot.css'

const OS_CAPPED_KEY = 'vekko.shellOsCappedDismissed.13'

export async function runShellUpdateAction(action: ShellUpdateAction): Promise<void> {
  switch (action) {
    case 'install':
      await host.installShellAutoUpdate()
      return
    case 'download':
      await host.downloadShellAutoUpdate()
      return
    case 'retry':
      await host.checkShellAutoUpdate()
      return
    // A failed look-up or a missing downloadUrl falls back to the general download page, so there
    // is a page to open either way.
    case 'open-download-page': {
      const update = await host.getShellUpdate().catch(() => null)
      await host.openExternal(update?.downloadUrl ?? SHELL_DOWNLOAD_PAGE)
    }
  }
}

interface NoticeProps {
  readonly verdict: ShellSupportVerdict | null
  readonly onDismiss: () => void
}

export function ShellTooOldNotice(
  props: NoticeProps & { readonly snapshot: ShellUpdateSnapshot | null },
) {
  const t = useTexts('app')
  const [isRunning, setIsRunning] = useState(false)
  const notice = deriveShellTooOldNotice(props.verdict, props.snapshot, t)
  // Comes after the hooks, which must run on each render whether there is a notice or not.
  if (!notice) return null
  const { action } = notice
  const run = async (chosen: ShellUpdateAction) => {
    setIsRunning(true)
    // The shell tells by its next snapshot how it went.
    await runShellUpdateAction(chosen).catch(() => undefined)
    // Reached after a failure as well, because the rejection was swallowed above; otherwise the
    // button would stay disabled.
    setIsRunning(false)
  }
  return (
    <Notice
      title={notice.title}
      dismissLabel={t('shell.dismissUntilNextLaunch')}
      onDismiss={props.onDismiss}
      action={
        <Button
          variant="primary"
          size="sm"
          disabled={!action || isRunning}
          onClick={() => action && run(action)}
        >
          {notice.actionLabel}
        </Button>
      }
    >
      {notice.body}
    </Notice>
  )
}

const wasDismissedForGood = (): boolean => readStored(OS_CAPPED_KEY) === '1'

export function ShellOsCappedNotice({ verdict, onDismiss }: NoticeProps) {
  const t = useTexts('app')
  // Read once, when this mounts. What dismiss stores later does not change it, so hiding the
  // notice now is up to onDismiss.
  const [isDismissedForGood] = useState(wasDismissedForGood)
  const notice = deriveShellOsCappedNotice(verdict, t)
  if (!notice) return null
  const isOnce = notice.dismissal === 'once'
  // A stored '1' hides only a notice of the 'once' sort; one with another dismissal is shown in
  // spite of it.
  if (isOnce && isDismissedForGood) return null
  const dismiss = () => {
    if (isOnce) writeStored(OS_CAPPED_KEY, '1')
    onDismiss()
  }
  return (
    <Notice
      title={notice.title}
      dismissLabel={t(isOnce ? 'shell.dismiss' : 'shell.dismissUntilNextLaunch')}
      onDismiss={dismiss}
    >
      {notice.body}
    </Notice>
  )
}

interface FrameProps {
  readonly title: string
  readonly dismissLabel: string
  readonly onDismiss: () => void
  readonly action?: ReactNode
  readonly children: ReactNode
}

function Notice({ title, dismissLabel, onDismiss, action, children }: FrameProps) {
  return (
    <div className="shell-notice">
      <Callout variant="warning" title={title} actions={action}>
        {children}
      </Callout>
      <IconButton of="close" size="sm" label={dismissLabel} onClick={onDismiss} />
    </div>
  )
}
