/*
 * Asks whether newly added people should be notified, and passes the answer on as a boolean. The
 * people are turned into rows, which give both the count in the question and the names below it.
 * The component sends nothing itself: the parent does the work in onAnswer and reports it back
 * through busy.
 */
import { useState } from 'react'
import { formatList, useTexts } from '../../../lib/i18n'
import type { AddedRecipients } from '../../lib/sharing/access-form'
import type { OrgSharingBundle } from '../../state/people/org-sharing'
import { useRecipientRows } from '../sharing/recipient-rows'
import { PublishActionButton } from './pieces'
import './publish.css'

interface NotifyQuestionProps {
  readonly added: AddedRecipients
  readonly sharing: OrgSharingBundle | null
  readonly busy: boolean
  readonly onAnswer: (notify: boolean) => void
}

const NAMES_SHOWN = 3

/** Stands in place of the button that would let them in. Nothing is sent before the answer. */
export function NotifyQuestion({ added, sharing, busy, onAnswer }: NotifyQuestionProps) {
  const t = useTexts('artifacts')
  // Remembers which button was pressed, because busy alone doesn't tell. Both buttons are disabled
  // during the work, but only the chosen one shows its busy label.
  const [choice, setChoice] = useState<boolean | null>(null)
  // Team ids are blanked, so added teams enter neither the count nor the names.
  const { rows } = useRecipientRows(
    { ...added, teamIds: [] },
    { teams: sharing?.teams, orgName: sharing?.orgName, emailsOnly: !sharing },
  )
  const names = rows.map(({ primary }) => primary)
  // Five names give 2, shown as the number left over. Two names give -1, and the tail is omitted.
  // The full list stays in the title.
  const rest = names.length - NAMES_SHOWN
  // Returns a handler for the given answer, so that each button can bind its own.
  const answer = (notify: boolean) => () => {
    setChoice(notify)
    onAnswer(notify)
  }
  const busyLabel = t('publish.saving')
  return (
    <footer
      className="share-foot is-question"
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a field set has no footer
      role="group"
      aria-label={t('publish.notify.ariaLabel')}
      data-testid="notify-confirm"
    >
      <div className="share-question">
        {t('publish.notify.question', { count: rows.length })}
        <span className="share-second cut" title={formatList(names)}>
          {formatList(names.slice(0, NAMES_SHOWN))}
          {rest > 0 && ` ${t('comparison.more', { count: rest })}`}
        </span>
      </div>
      <PublishActionButton
        variant="subtle"
        disabled={busy}
        busy={busy && choice === false}
        busyLabel={busyLabel}
        onClick={answer(false)}
      >
        {t('publish.notify.dontNotify')}
      </PublishActionButton>
      <PublishActionButton
        variant="primary"
        takesFocus
        disabled={busy}
        busy={busy && choice === true}
        busyLabel={busyLabel}
        onClick={answer(true)}
      >
        {t('publish.notify.notify')}
      </PublishActionButton>
    </footer>
  )
}
