/*
 * Asks where an interrupted task should go on, and hands the chosen option back to the recovery
 * object, which holds the options, the busy state, the error and the request. The dialog is open
 * while options is not null; an empty list is still open and shows a notice in place of the
 * choices. The form keeps just the chosen computer id and looks up the option for it on each
 * render. Its mode decides whether the warning about a fresh copy appears and what the submit
 * button says.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useLast } from '../../../lib/use-last'
import { Badge, Callout, EmptyState, Modal, Radio, RadioGroup } from '../../../ui'
import type { RecoveryOption } from '../../api/coding/records/computers'
import { DialogForm } from '../../components/common/FormDialog'
import type { Recovery } from './use-recovery'
import './recovery.css'

/**
 * The key type admits undefined so that a platform that was not reported can be looked up without
 * a check.
 */
const PLATFORMS: ReadonlyMap<string | undefined, string> = new Map([
  ['darwin', 'macOS'],
  ['windows', 'Windows'],
])

interface RecoveryDialogProps {
  readonly recovery: Recovery
}

/** Asks on which computer an interrupted task goes on. */
export function RecoveryDialog({ recovery }: RecoveryDialogProps) {
  const { options, isReopening, close } = recovery
  // The modal opens and closes by options, but its content follows the value from useLast, so the
  // form need not vanish in the moment options becomes null.
  const shown = useLast(options)
  return (
    <Modal open={options !== null} onClose={close} size="sm" dismissible={!isReopening}>
      {shown && <RecoveryForm options={shown} recovery={recovery} />}
    </Modal>
  )
}

interface RecoveryFormProps extends RecoveryDialogProps {
  readonly options: readonly RecoveryOption[]
}

function RecoveryForm({ options, recovery }: RecoveryFormProps) {
  const { isReopening, error, close } = recovery
  const t = useTexts('code')
  // The first recommended option wins, else the first of the list. For an empty list this is
  // undefined, and so is the id below.
  const proposed = options.find(({ recommended }) => recommended) ?? options[0]
  // Read at mount only: a new list in a mounted form keeps the person's choice instead of jumping
  // to the new proposal.
  const [computerId, setComputerId] = useState(proposed?.computer.id)
  // Undefined if the id is not among the options, for example when a new list lacks that computer;
  // submitting is then disabled.
  const chosen = options.find(({ computer }) => computer.id === computerId)
  // A 'recreate' option does not bring back the saved copy, so it needs the warning and a label of
  // its own.
  const isFresh = chosen?.mode === 'recreate'
  return (
    <DialogForm
      title={t('recovery.title')}
      subtitle={t('recovery.subtitle')}
      isBusy={isReopening}
      error={error}
      cancelLabel={t('recovery.cancel')}
      onClose={close}
      submitLabel={t(
        isReopening ? 'recovery.reopening' : isFresh ? 'recovery.startFresh' : 'recovery.title',
      )}
      canSubmit={chosen !== undefined}
      onSubmit={() => chosen && recovery.recover(chosen)}
    >
      {options.length === 0 ? (
        <EmptyState
          size="sm"
          title={t('recovery.empty.title')}
          description={t('recovery.empty.body')}
        />
      ) : (
        <RadioGroup
          className="recovery-options"
          aria-label={t('recovery.computerAriaLabel')}
          value={computerId}
          onValueChange={setComputerId}
        >
          {options.map((option) => (
            <Radio key={option.computer.id} value={option.computer.id} variant="card">
              <Place {...option} />
            </Radio>
          ))}
        </RadioGroup>
      )}
      {isFresh && <Callout variant="warning">{t('recovery.recreateWarning')}</Callout>}
    </DialogForm>
  )
}

/** A computer that the task can go on on, and with what. */
function Place({ computer, mode, recommended, detail }: RecoveryOption) {
  const t = useTexts('code')
  // 'darwin' reads 'macOS' and 'windows' reads 'Windows'; any other value, or none, reads 'Linux'.
  const platform = PLATFORMS.get(computer.capabilities.platform) ?? 'Linux'
  const copy = t(mode === 'recreate' ? 'recovery.freshCopy' : 'recovery.savedCopy')
  return (
    <span className="recovery-place">
      <span className="recovery-computer">
        {computer.name}
        {recommended && (
          <Badge variant="accent" size="xs">
            {t('recovery.recommended')}
          </Badge>
        )}
      </span>
      <span>{`${platform} · ${copy}`}</span>
      {detail && <span>{detail}</span>}
    </span>
  )
}
