/*
 * Shows either the standing deletion request of an account, with its two dates, or a button that
 * leads through a confirm dialog to a new request. One state value makes the choice: undefined
 * until the first answer comes, null when there is no request to show, and a record once one
 * stands. The load and the send both write to it, so a successful send turns the button into the
 * dates without a second load.
 */
import { useEffect, useState } from 'react'
import { isRecord, type JsonRecord, textOf } from '../../../../../shared/json'
import { currentUiLocale, useTexts } from '../../../../lib/i18n'
import { onAnswer } from '../../../../lib/on-answer'
import { Button, Callout, Icon } from '../../../../ui'
import { getDeletionRequest, requestAccountDeletion } from '../../../api/hub'
import { ConfirmModal } from '../../../components/shell/ConfirmModal'
import { SettingsRow } from '../layout/SettingsSectionCard'
import '../layout/layout.css'

/** A text that is no date is shown as it came. */
function longDate(value: unknown): string {
  const text = textOf(value)
  const time = Date.parse(text)
  // Must come before the format call, which throws a RangeError on NaN. The text 'soon' is
  // returned as 'soon'.
  if (Number.isNaN(time)) return text
  return new Intl.DateTimeFormat(currentUiLocale(), { dateStyle: 'long' }).format(time)
}

/** Asks for the end of a hosted account, which people confirm by hand. */
export function AccountDeletionCard() {
  const t = useTexts('settingsSystem')
  const [request, setRequest] = useState<JsonRecord | null | undefined>()
  const [isAsking, setIsAsking] = useState(false)
  const [isSending, setIsSending] = useState(false)
  const [hasFailed, setHasFailed] = useState(false)
  // A failed load ends as null rather than undefined, which enables the button instead of leaving
  // it disabled.
  useEffect(() => onAnswer(getDeletionRequest(), setRequest, () => setRequest(null)), [])
  const send = async () => {
    setIsSending(true)
    setHasFailed(false)
    try {
      setRequest(await requestAccountDeletion())
    } catch {
      // The request keeps its old value here, so the button stays for another try.
      setHasFailed(true)
    }
    // Reached after success and failure alike. The dialog closes either way, and a failure is then
    // told by the notice in the row.
    setIsSending(false)
    setIsAsking(false)
  }
  return (
    <SettingsRow
      title={t('account.delete.title')}
      subtitle={t('account.delete.subtitle')}
      notice={hasFailed && <Callout variant="danger">{t('account.delete.error')}</Callout>}
    >
      {isRecord(request) ? (
        <output className="setting-note">
          {t('account.delete.requested', {
            requestedOn: longDate(request['requestedAt']),
            deleteBy: longDate(request['deleteBy']),
          })}
        </output>
      ) : (
        <Button
          size="sm"
          variant="danger"
          disabled={request === undefined || isSending}
          onClick={() => setIsAsking(true)}
        >
          <Icon of="trash" size={14} />
          {t('account.delete.button')}
        </Button>
      )}
      <ConfirmModal
        open={isAsking}
        destructive
        title={t('account.delete.confirmTitle')}
        message={t('account.delete.confirmBody')}
        confirmLabel={t('account.delete.button')}
        cancelLabel={t('account.cancel')}
        busy={isSending}
        busyLabel={t('account.delete.sending')}
        onConfirm={() => void send()}
        onClose={() => setIsAsking(false)}
      />
    </SettingsRow>
  )
}
