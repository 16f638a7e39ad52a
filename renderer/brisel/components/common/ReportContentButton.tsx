/*
 * Lets a person report a message or an artifact from the mobile shell in org mode. The button asks
 * for confirmation and hands the sending over to that dialog; once confirmed, it stays disabled
 * and a notice appears beside it. The time of a rate limit is kept at module level, so one refused
 * report holds back those from the other buttons too.
 */
import { useState } from 'react'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Button, Icon } from '../../../ui'
import { ApiError } from '../../api/core'
import { reportArtifactContent, reportContent } from '../../api/publishing/comments'
import { useOrgMode } from '../../lib/feature-flags'
import { parseTime } from '../../lib/turn/parse-time'
import { confirm } from '../../state/dialogs'

type Reported =
  | { readonly kind: 'message'; readonly conversationId: string; readonly messageId: string }
  | { readonly kind: 'artifact'; readonly projectId: string; readonly artifactId: string }

/** Until then the server takes no more reports. */
let closedUntil = 0

/**
 * Resolves when the report was taken, and otherwise throws an error whose message is already
 * translated for display, with the original as its cause.
 */
async function send(what: Reported): Promise<void> {
  const t = sharedTranslator('chat')
  // A function, because closedUntil may change between the check before sending and the handling
  // of a 429.
  const full = () => t('reportContent.retryAt', { when: new Date(closedUntil) })
  if (closedUntil > Date.now()) throw new Error(full())
  try {
    await (what.kind === 'message'
      ? reportContent(what.conversationId, what.messageId)
      : reportArtifactContent(what.projectId, what.artifactId))
  } catch (error) {
    const isLimit = error instanceof ApiError && error.status === 429
    if (!isLimit) throw new Error(t('reportContent.failed'), { cause: error })
    // Without a readable time this becomes 0, which is in the past: the general rate limit text is
    // used and the next try goes to the server.
    closedUntil = parseTime(error.retry_at) ?? 0
    const text = closedUntil > Date.now() ? full() : t('reportContent.rateLimited')
    throw new Error(text, { cause: error })
  }
}

interface ReportContentButtonProps {
  readonly what: Reported
}

/** The shops that phone apps come from ask for this. Elsewhere there is none. */
export const ReportContentButton = (props: ReportContentButtonProps) =>
  host.isMobileShell ? <PhoneButton {...props} /> : null

function PhoneButton({ what }: ReportContentButtonProps) {
  const t = useTexts('chat')
  const [isSent, setIsSent] = useState(false)
  // Stands after the other hooks and is itself called on each render, so the early return leaves
  // their order unchanged.
  if (!useOrgMode()) return null
  const ask = async () => {
    const question = {
      title: t('reportContent.title'),
      message: t('reportContent.message'),
      confirmLabel: t('reportContent.submit'),
      act: () => send(what),
    }
    // A declined question leaves the button enabled, so it can be asked again.
    if (await confirm(question)) setIsSent(true)
  }
  return (
    <>
      <Button
        variant="subtle"
        size="sm"
        icon
        aria-label={t('reportContent.title')}
        title={t('reportContent.title')}
        disabled={isSent}
        onClick={() => void ask()}
      >
        <Icon of="warning" />
      </Button>
      {isSent && <output>{t('reportContent.sent')}</output>}
    </>
  )
}
