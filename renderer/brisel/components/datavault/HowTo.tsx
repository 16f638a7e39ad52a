/*
 * Draws a help button that tells where the things a form asks for are found. Text wins over an
 * address: a click opens the text in a dialog, and without text it hands the checked address to
 * openAddress. With neither, nothing is drawn.
 */
import { useState } from 'react'
import { normalizeExternalBrowserUrl } from '../../../../shared/external-url'
import { useTexts } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { cx, Modal, ModalBody, ModalHeader } from '../../../ui'
import { MarkdownContent } from '../markdown/MarkdownContent'
import './datavault.css'

export interface HowToProps {
  /** Of what it tells. */
  readonly name: string
  readonly text?: string
  readonly url?: string
  readonly label?: string
  readonly className?: string
}

/** Where the things are found that a form asks for. */
export function HowTo({ name, text, url, label, className }: HowToProps) {
  const t = useTexts('library')
  const [open, setOpen] = useState(false)
  // The address comes from the agent: only pages may open.
  const address = normalizeExternalBrowserUrl(url)
  // Text made of blanks alone counts as no text. This return stands after the hooks, because React
  // needs the same hooks in the same order on each drawing.
  if (!text?.trim() && !address) return null
  const title = t('dataVault.howToTitle', { name })
  return (
    <>
      <button
        type="button"
        className={cx('vault-how-to', className)}
        onClick={(event) => {
          // Keeps the click from handlers further up, such as one on a surrounding row.
          event.stopPropagation()
          if (text?.trim()) setOpen(true)
          else if (address) openAddress(address)
        }}
      >
        {label ?? t('dataVault.howToLink')}
      </button>
      <Modal
        open={open}
        onClose={() => setOpen(false)}
        layer="system"
        width="min(640px, 92vw)"
        maxHeight="min(720px, 88vh)"
      >
        <ModalHeader title={title} onClose={() => setOpen(false)} />
        <ModalBody>
          <MarkdownContent text={text} complete />
        </ModalBody>
      </Modal>
    </>
  )
}
