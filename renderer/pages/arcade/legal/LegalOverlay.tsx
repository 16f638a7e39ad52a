import { useTexts } from '../../../lib/i18n'
import { Modal } from '../../../ui'
import { PRIVACY_TEXT } from './privacy'
import { TERMS_TEXT } from './terms'
import '../arcade.css'

export type LegalDocument = 'terms' | 'privacy'

/** A line that stands alone and is no sentence. */
const HEADING = /^[^.:\n]+$/

export interface LegalOverlayProps {
  readonly doc: LegalDocument
  readonly onClose: () => void
}

/** The texts are the same in every language; what stands around them is not. */
export function LegalOverlay({ doc, onClose }: LegalOverlayProps) {
  const t = useTexts('setup')
  const isTerms = doc === 'terms'
  return (
    <Modal
      open
      onClose={onClose}
      layer="system"
      width="min(760px, 100vw - 32px)"
      ariaLabel={isTerms ? t('legal.terms') : t('legal.privacy')}
    >
      <header className="arc-legal-head">
        <h2>{isTerms ? t('legal.termsHeading') : t('legal.privacyHeading')}</h2>
        <button type="button" className="arc-link" onClick={onClose}>
          {t('legal.back')}
        </button>
      </header>
      <div
        className="arc-legal-text"
        lang="en"
        // The arrow keys scroll it only while it has the focus.
        // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex
        tabIndex={0}
      >
        {(isTerms ? TERMS_TEXT : PRIVACY_TEXT)
          .trim()
          .split('\n\n')
          .map((part) =>
            HEADING.test(part) ? <h3 key={part}>{part}</h3> : <p key={part}>{part}</p>,
          )}
      </div>
    </Modal>
  )
}
