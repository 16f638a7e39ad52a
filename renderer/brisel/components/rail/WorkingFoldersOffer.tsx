import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Icon, IconButton } from '../../../ui'
import { DesktopOfferDialog } from '../shell/DesktopOfferDialog'
import { DesktopTag } from '../shell/WorkspaceModeSwitch'
import { RailHeading } from './RailCard'
import './rail.css'

/** A browser cannot reach the person's folders: the desktop app can. */
export function WorkingFoldersOffer() {
  const t = useTexts('shell')
  const [isOpen, setIsOpen] = useState(false)
  const open = () => setIsOpen(true)
  return (
    <div className="rail-list">
      <RailHeading title={t('rail.workingFolders.title')}>
        <IconButton
          of="plus"
          size="xs"
          label={t('rail.workingFolders.add')}
          aria-haspopup="dialog"
          onClick={open}
        />
      </RailHeading>
      <button type="button" className="rail-row rail-hint" onClick={open}>
        <Icon of="folder" />
        <span className="grow">{t('rail.workingFolders.emptyHint')}</span>
        <DesktopTag />
      </button>
      <DesktopOfferDialog
        feature={isOpen ? 'local_folder' : null}
        entry="chat_context"
        onClose={() => setIsOpen(false)}
      />
    </div>
  )
}
