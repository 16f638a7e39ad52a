/*
 * Asks once more before the previewed version replaces the document. The outer component opens the
 * modal from the shared history state, and the inner one words the question from the previewed
 * entry. Confirming by key or by button ends in the same restore call of the history, which also
 * closes the dialog by changing that state.
 */
import { useId, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Icon, Modal, ModalFooter, RunningDot } from '../../../ui'
import { useEnter } from '../../components/shell/ConfirmModal'
import type { DocHistory, HistoryState } from './doc-history'
import { versionSummary, versionTimeLabel, versionWhenPhrase } from './labels'
import { TextWithBoldWhen, VersionAuthorBadge, VersionRow } from './VersionRow'
import './versions.css'

interface RestoreVersionDialogProps {
  readonly history: DocHistory
  /** People outside read the document, too. */
  readonly shared: boolean
  readonly agentWriting: boolean
}

/**
 * Needs both a confirmation and a preview to be open. A successful restore clears the preview
 * first, so the dialog closes then; a failed one only takes back the confirmation, and the version
 * stays in view.
 */
export function RestoreVersionDialog({ history, ...rest }: RestoreVersionDialogProps) {
  const { preview, confirming, restoring } = useStore(history.state)
  // Off while a restore runs. Should the key and the focused button both fire, the second call
  // does nothing, because restore sets its restoring flag before it first waits.
  useEnter(confirming && !restoring, () => void history.restore())
  const titleId = useId()
  return (
    <Modal
      open={confirming && preview !== null}
      onClose={history.cancelRestore}
      dismissible={!restoring}
      width="min(420px, 92vw)"
      labelledBy={titleId}
      backdropWhenNested
    >
      {preview && <Question {...rest} history={history} entry={preview.entry} titleId={titleId} />}
    </Modal>
  )
}

type QuestionProps = RestoreVersionDialogProps & {
  /**
   * Taken from the state's own type without its null: the question is only rendered once a preview
   * exists.
   */
  readonly entry: NonNullable<HistoryState['preview']>['entry']
  readonly titleId: string
}

function Question({ history, shared, agentWriting, entry, titleId }: QuestionProps) {
  const t = useTexts('docs')
  const { restoring } = useStore(history.state)
  // Whoever read that the agent writes should not lose the line while they think.
  const [wasWriting, setWasWriting] = useState(agentWriting)
  // Set while rendering, so React renders again with the new value before the screen is updated.
  // The check for the old value keeps this from looping, and as nothing sets it back to false, the
  // line stays once it was shown.
  if (agentWriting && !wasWriting) setWasWriting(true)
  // Held from the first render, so that phrases such as "today" do not change under the reader
  // when the restoring flag causes another render.
  const [now] = useState(() => new Date())
  return (
    <>
      <div className="restore-body">
        <Icon of="history" size={20} />
        <h2 id={titleId} className="s-h3">
          {t('versions.confirmTitle')}
        </h2>
        <p>
          <TextWithBoldWhen of="versions.confirmLead" when={versionWhenPhrase(entry.at, now)} />
        </p>
        <div className="restore-entry">
          <VersionAuthorBadge by={entry.by} />
          <VersionRow
            when={versionTimeLabel(entry.at)}
            by={entry.by}
            what={versionSummary(entry, now)}
          />
        </div>
        {wasWriting && (
          <p className="restore-note">
            <RunningDot />
            {t('versions.agentWriting')}
          </p>
        )}
        <p className="restore-note">{t('versions.nothingLost')}</p>
        {shared && <p className="restore-note">{t('versions.sharedUpdates')}</p>}
      </div>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={restoring} onClick={history.cancelRestore}>
            {t('versions.cancel')}
          </Button>
        }
      >
        <Button
          variant="primary"
          busy={restoring}
          // That is what the dialog was opened for.
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          onClick={() => void history.restore()}
        >
          {t(restoring ? 'versions.restoring' : 'versions.restore')}
        </Button>
      </ModalFooter>
    </>
  )
}
