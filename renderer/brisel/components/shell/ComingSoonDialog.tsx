import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Button, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import {
  desktopDownloadUrl,
  trackDesktopOfferDownloadClicked,
  trackDesktopOfferShown,
} from '../../lib/analytics'
import type { DialogProps } from '../../state/dialogs'

/** A way to a connector that this build does not have itself. */
export interface ConnectorOffer {
  readonly kind: 'connect' | 'build'
  readonly onAccept: () => void
}

const ENTRY = 'connector_directory'
const OFFER_NAMES = { connect: 'connect_custom', build: 'build_custom' } as const

interface OfferQuestion {
  readonly connector?: { readonly id?: string; readonly label?: string } | null
  /** A custom connection of the person's own that does the same. */
  readonly customMatch?: unknown
  readonly canBuild: boolean
  readonly connect: () => void
  readonly build: (label: string) => void
}

/** @public for the screen of connectors */
export function comingSoonOffer(question: OfferQuestion): ConnectorOffer | null {
  const { connector, customMatch, canBuild, connect, build } = question
  if (!connector?.id || connector.id === 'sharepoint') return null
  if (customMatch) return { kind: 'connect', onAccept: connect }
  const label = connector.label || 'This connector'
  return canBuild ? { kind: 'build', onAccept: () => build(label) } : null
}

/**
 * The first message of a task that builds a connector. The agent reads it, in English.
 * @public for the screen of connectors
 */
export function customConnectorPrompt(label: string): string {
  const name = label.trim()
  return name === ''
    ? 'Build a custom connector. Ask me which system I want to connect.'
    : `Build a custom connector for ${name}`
}

export interface ComingSoonDialogProps extends DialogProps {
  /** What was asked for. */
  readonly feature: string
  readonly offer?: ConnectorOffer | null
  readonly connectorId?: string | null
}

export function ComingSoonDialog(props: ComingSoonDialogProps) {
  const { open: isOpen, feature, offer = null, connectorId = null } = props
  const t = useTexts('shell')
  const offerName = offer ? OFFER_NAMES[offer.kind] : 'download'
  useEffect(() => {
    if (isOpen) trackDesktopOfferShown('connector', ENTRY, connectorId, offerName)
  }, [isOpen, connectorId, offerName])
  const onClose = () => props.onClose()
  const accept = () => {
    if (!offer) {
      trackDesktopOfferDownloadClicked('connector', ENTRY, connectorId)
      void host.openExternal(desktopDownloadUrl('connector'))
    }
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
        {offer
          ? t('comingSoon.cloudBodyCustom', named)
          : feature
            ? t('comingSoon.cloudBodyNamed', named)
            : t('comingSoon.cloudBody')}
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" onClick={onClose}>
            {t('comingSoon.notNow')}
          </Button>
        }
      >
        <Button variant="primary" onClick={accept}>
          {offer?.kind === 'connect'
            ? t('comingSoon.connectCustom', named)
            : t(offer ? 'comingSoon.buildCustom' : 'comingSoon.download')}
        </Button>
      </ModalFooter>
    </Modal>
  )
}
