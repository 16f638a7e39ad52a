/*
 * Shows what the desktop app would add for a feature that was asked for. The feature prop is both
 * switch and choice: null keeps the dialog closed, and a name picks a builder from the table. The
 * builder gets the entry and returns text keys, which are translated only when drawn. Showing and
 * downloading are tracked with the same feature and entry.
 */
import { useEffect } from 'react'
import { useTexts, type PlainTextKey } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { Button, Icon, Modal, ModalBody, ModalFooter, ModalHeader } from '../../../ui'
import {
  desktopDownloadUrl,
  trackDesktopOfferDownloadClicked,
  trackDesktopOfferShown,
} from '../../lib/analytics'
import './dialogs.css'

interface Offer {
  readonly title: PlainTextKey<'shell'>
  readonly body: PlainTextKey<'shell'>
  readonly points: readonly PlainTextKey<'shell'>[]
  readonly note: PlainTextKey<'shell'>
}

const FOLDER_POINTS = [
  'desktopOffer.folder.points.inPlace',
  'desktopOffer.folder.points.saved',
  'desktopOffer.folder.points.kept',
] as const

/** What only the desktop app can do, by where the wish for it came up. */
const DESKTOP_OFFERS = {
  // The wording is the same wherever the wish came up, so the entry is not taken.
  code_mode: () => ({
    title: 'desktopOffer.code.title',
    body: 'desktopOffer.code.body',
    points: [
      'desktopOffer.code.points.files',
      'desktopOffer.code.points.commands',
      'desktopOffer.code.points.agents',
    ],
    note: 'desktopOffer.platforms',
  }),
  // Only 'chat_context' gets the chat title and body. Every other entry, the empty default
  // included, gets the project wording; points and note are shared.
  local_folder: (entry) => ({
    title:
      entry === 'chat_context'
        ? 'desktopOffer.folder.chatTitle'
        : 'desktopOffer.folder.projectTitle',
    body:
      entry === 'chat_context' ? 'desktopOffer.folder.chatBody' : 'desktopOffer.folder.projectBody',
    points: FOLDER_POINTS,
    note: 'desktopOffer.folder.note',
  }),
} satisfies Readonly<Record<string, (entry: string) => Offer>>

/**
 * Follows the table, so a builder added there is at once a feature that callers may pass.
 */
export type DesktopFeature = keyof typeof DESKTOP_OFFERS

interface DesktopOfferDialogProps {
  readonly feature: DesktopFeature | null
  readonly entry?: string
  readonly onClose: () => void
}

/** Stands in a hosted page in place of what needs the desktop app. */
export function DesktopOfferDialog({ feature, entry = '', onClose }: DesktopOfferDialogProps) {
  const t = useTexts('shell')
  // Nothing is counted for null, so the same feature counts again once it has been null in
  // between.
  useEffect(() => {
    if (feature) trackDesktopOfferShown(feature, entry)
  }, [feature, entry])
  // A null feature gives a null offer, which both closes the modal and leaves its content undrawn.
  const offer: Offer | null = feature && DESKTOP_OFFERS[feature](entry)
  // Only the button calls this, and it is drawn only with an offer, so feature is not null here.
  const download = () => {
    trackDesktopOfferDownloadClicked(feature, entry)
    openAddress(desktopDownloadUrl(feature))
    onClose()
  }
  return (
    <Modal open={offer !== null} onClose={onClose} size="sm" layer="palette">
      {offer && (
        <>
          <ModalHeader title={t(offer.title)} onClose={onClose} />
          <ModalBody>
            <p>{t(offer.body)}</p>
            <ul className="desktop-offer">
              {offer.points.map((point) => (
                <li key={point}>
                  <Icon of="check" size={14} />
                  {t(point)}
                </li>
              ))}
            </ul>
            <p className="confirm-note">{t(offer.note)}</p>
          </ModalBody>
          <ModalFooter
            cancel={
              <Button variant="subtle" onClick={onClose}>
                {t('desktopOffer.notNow')}
              </Button>
            }
          >
            <Button variant="primary" onClick={download}>
              {t('desktopOffer.download')}
            </Button>
          </ModalFooter>
        </>
      )}
    </Modal>
  )
}
