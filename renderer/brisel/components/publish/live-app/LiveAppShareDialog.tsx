import { useTexts } from '../../../../lib/i18n'
import { Button, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../../ui'
import type { DialogProps } from '../../../state/dialogs'
import { AllowForm } from './AllowForm'
import { useAppShares, type SharedAppRef } from './use-app-shares'
import '../publish.css'
import './live-app.css'

interface LiveAppShareDialogProps extends DialogProps {
  readonly app: SharedAppRef
}

const DONE = 'live-app-share-done'

/** Lets colleagues make an app their own. Nobody else opens the one that runs. */
export function LiveAppShareDialog({ open, onClose, app }: LiveAppShareDialogProps) {
  const t = useTexts('artifacts')
  const p = useTexts('projects')
  const shares = useAppShares(app)
  const close = () => onClose()
  return (
    <Modal
      open={open}
      onClose={close}
      size="sm"
      width="min(440px, 94vw)"
      labelledBy="live-app-share-title"
      dismissible={!shares.isLocked}
    >
      <ModalHeader
        id="live-app-share-title"
        title={t('liveAppShare.title')}
        subtitle={app.title || app.slug}
        onClose={close}
      />
      <output className="unseen">{shares.said}</output>
      {shares.allowed ? (
        <>
          <ModalBody>
            <p id={DONE} className="live-app-done">
              {t('liveAppShare.done', {
                who: shares.allowed,
                section: p('messages.liveAppSharing.sharedWithYouLabel'),
              })}
            </p>
          </ModalBody>
          <ModalFooter>
            {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- the button that was pressed is gone */}
            <Button variant="primary" aria-describedby={DONE} autoFocus onClick={close}>
              {t('common.done')}
            </Button>
          </ModalFooter>
        </>
      ) : (
        <AllowForm shares={shares} onCancel={close} />
      )}
    </Modal>
  )
}
