/*
 * Tells the person about a feature that cannot be used where they are, and offers a way on where
 * there is one. A phone gets only a text and a close button. Elsewhere the main button either
 * takes up the offer passed in or leads to the desktop download. The offer also decides the body
 * text and the name under which the showing is tracked.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { host } from '../../../platform/host'
import { Button, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import {
  desktopDownloadUrl,
  trackDesktopOfferDownloadClicked,
  trackDesktopOfferShown,
} from '../../lib/analytics'
import type { DialogProps } from '../../state/dialogs'
import type { ConnectorOffer } from './connector-offers'

const ENTRY = 'connector_directory'
const OFFER_NAMES = { connect: 'connect_custom', build: 'build_custom' } as const

export interface ComingSoonDialogProps extends DialogProps {
  /** What was asked for. */
  readonly feature: string
  readonly offer?: ConnectorOffer | null
  readonly connectorId?: string | null
}

export function ComingSoonDialog(props: ComingSoonDialogProps) {
  const { open: isOpen, feature, connectorId = null } = props
  const isPhone = host.isMobileShell
  // A phone drops any offer, so the body below falls to the mobile texts.
  const offer = isPhone ? null : (props.offer ?? null)
  const t = useTexts('shell')
  const offerName = offer ? OFFER_NAMES[offer.kind] : 'download'
  // Counted on opening, and again if the connector or offer name changes while open. Phones are
  // not counted.
  useEffect(() => {
    if (isOpen && !isPhone) trackDesktopOfferShown('connector', ENTRY, connectorId, offerName)
  }, [isOpen, isPhone, connectorId, offerName])
  const onClose = () => props.onClose()
  const accept = () => {
    if (!offer) {
      trackDesktopOfferDownloadClicked('connector', ENTRY, connectorId)
      openAddress(desktopDownloadUrl('connector'))
    }
    // Closed before onAccept runs, so that a dialog opened by the offer does not meet this one's
    // close afterwards.
    onClose()
    offer?.onAccept()
  }
  const named = { feature }
  return (
    <Modal open={isOpen} onClose={onClose} size="sm">
      <ModalHeader
        title={feature ? t('comingSoon.cloudTitleNamed', named) : t('comingSoon.cloudTitle')}
        onClose={onClose}
      />
      <ModalBody>
        {offer && t('comingSoon.cloudBodyCustom', named)}
        {!offer &&
          (feature
            ? t(isPhone ? 'comingSoon.mobileBodyNamed' : 'comingSoon.cloudBodyNamed', named)
            : t(isPhone ? 'comingSoon.mobileBody' : 'comingSoon.cloudBody'))}
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" onClick={onClose}>
            {t(isPhone ? 'ui.modal.close' : 'comingSoon.notNow')}
          </Button>
        }
      >
        {!isPhone && (
          <Button variant="primary" onClick={accept}>
            {offer?.kind === 'connect'
              ? t('comingSoon.connectCustom', named)
              : t(offer ? 'comingSoon.buildCustom' : 'comingSoon.download')}
          </Button>
        )}
      </ModalFooter>
    </Modal>
  )
}
