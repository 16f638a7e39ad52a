/*
 * Asks the host whether stored data is waiting for an owner, shows the question and sends the
 * answer back. AccountOwnership holds the pending question and the last failure and talks to the
 * host; AccountOwnershipDialog draws them and keeps only which answer is under way. A choice
 * travels up through onDecide: success reloads the page, while a refusal keeps the dialog open
 * with its reason.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host, type PendingOwnership } from '../../../platform/host'
import { Button, Callout, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import '../../components/shell/dialogs.css'
import { emphasised } from '../../../lib/i18n/emphasised'
import { onAnswer } from '../../../lib/on-answer'
import type { BootState } from './boot'

type Failure = 'ownership.accountChanged' | 'ownership.claimFailed'

/** Data from before accounts were kept apart: the person says whether it is theirs. */
export function AccountOwnership({ bootState }: { readonly bootState: BootState }) {
  const t = useTexts('app')
  const [pending, setPending] = useState<PendingOwnership | null>(null)
  const [failure, setFailure] = useState<Failure | null>(null)
  // Asks again whenever bootState changes; its value is not used, only its change.
  useEffect(() => onAnswer(host.accountOwnershipPending(), setPending), [bootState])

  // Closing decides nothing, as the host is not called. The failure goes too, or it would stand
  // under the next question.
  const dismiss = () => {
    setPending(null)
    setFailure(null)
  }
  const decide = async (keep: boolean) => {
    if (!pending) return
    // The id of the account that the person was asked about goes along, and the host may refuse
    // with 'account-changed'.
    const { ok, reason } = await host.decideAccountOwnership(pending.accountId, keep)
    if (ok) {
      dismiss()
      location.reload()
      return
    }
    // `pending` stays set, so the dialog stays open and can be answered again. A different reason,
    // or none, reads as claimFailed.
    setFailure(reason === 'account-changed' ? 'ownership.accountChanged' : 'ownership.claimFailed')
  }
  return (
    <AccountOwnershipDialog
      open={pending !== null}
      accountLabel={pending?.accountLabel ?? null}
      newerWork={pending?.newerWork ?? null}
      error={failure && t(failure)}
      onDecide={decide}
      onDismiss={dismiss}
    />
  )
}

interface AccountOwnershipDialogProps {
  readonly open: boolean
  readonly accountLabel: string | null
  /** The folder of what taking the data would put out of sight. */
  readonly newerWork: string | null
  readonly error: string | null
  readonly onDecide: (keep: boolean) => Promise<void>
  readonly onDismiss: () => void
}

export function AccountOwnershipDialog(props: AccountOwnershipDialogProps) {
  const { open, accountLabel, newerWork, error, onDecide, onDismiss } = props
  const t = useTexts('app')
  // Names the answer under way, not just that there is one: both buttons are disabled, but only
  // the pressed one changes its words.
  const [deciding, setDeciding] = useState<'keep' | 'fresh' | null>(null)
  const decide = async (choice: 'keep' | 'fresh') => {
    if (deciding) return
    setDeciding(choice)
    // 'keep' becomes true and 'fresh' false. The buttons come back also when onDecide rejects.
    await onDecide(choice === 'keep').finally(() => setDeciding(null))
  }
  return (
    <Modal open={open} onClose={onDismiss} dismissible={!deciding}>
      <ModalHeader title={t('ownership.title')} onClose={onDismiss} />
      <ModalBody>
        <div className="paragraphs">
          <p>
            {emphasised(
              (who) => t('ownership.intro', { who }),
              accountLabel ? <strong>{accountLabel}</strong> : t('ownership.thisAccount'),
            )}
          </p>
          <p>{t('ownership.credentials')}</p>
          <p>{t('ownership.nothingDeleted')}</p>
          {newerWork && (
            <Callout variant="warning">{t('ownership.newerWork', { folder: newerWork })}</Callout>
          )}
          {error && <Callout variant="danger">{error}</Callout>}
        </div>
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={deciding !== null} onClick={() => decide('fresh')}>
            {deciding === 'fresh' ? t('ownership.startingFresh') : t('ownership.startFresh')}
          </Button>
        }
      >
        <Button variant="primary" disabled={deciding !== null} onClick={() => decide('keep')}>
          {deciding === 'keep' ? t('ownership.restoring') : t('ownership.mine')}
        </Button>
      </ModalFooter>
    </Modal>
  )
}
