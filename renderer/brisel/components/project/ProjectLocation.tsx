import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf, readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { Button, FormField, Icon } from '../../../ui'
import { DesktopOfferDialog } from '../shell/DesktopOfferDialog'
import { DesktopTag } from '../shell/WorkspaceModeSwitch'
import './new-project.css'

interface ProjectLocationProps {
  /** Empty where the app makes one. */
  readonly folder: string
  readonly onChange: (folder: string) => void
  readonly onError: (message: string) => void
}

/** Where the project lives: a new folder, or one that the person has. */
export function ProjectLocation(props: ProjectLocationProps) {
  const t = useTexts('projects')
  const { folder } = props
  const help = folder ? 'newProjectModal.locationHelpChosen' : 'newProjectModal.locationHelpDefault'
  return (
    <FormField optional label={t('newProjectModal.locationLabel')} help={t(help)}>
      <div className="new-project-folder">
        {host.isWeb ? <FolderOffer /> : <FolderChoice {...props} />}
      </div>
    </FormField>
  )
}

function FolderChoice({ folder, onChange, onError }: ProjectLocationProps) {
  const t = useTexts('projects')
  const choose = async () => {
    onError('')
    const failed = t('newProjectModal.couldNotOpenPicker')
    try {
      const picked = await host.pickCodeFolder()
      if (picked.ok) onChange(picked.path)
      else if (!('cancelled' in picked && picked.cancelled))
        onError(readable(picked.reason, failed))
    } catch (error) {
      onError(messageOf(error, failed))
    }
  }
  return (
    <>
      <Button size="sm" onClick={() => void choose()}>
        <Icon of="folder" size={14} />
        {t(folder ? 'newProjectModal.changeFolder' : 'newProjectModal.useExistingFolder')}
      </Button>
      {folder && (
        <>
          <span className="new-project-path mono cut" title={folder}>
            {/* Its end says more than its beginning. */}
            <bdi>{folder}</bdi>
          </span>
          <Button variant="subtle" size="sm" onClick={() => onChange('')}>
            {t('newProjectModal.clear')}
          </Button>
        </>
      )}
    </>
  )
}

/** A browser cannot reach the person's folders. */
function FolderOffer() {
  const t = useTexts('projects')
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button size="sm" onClick={() => setIsOpen(true)}>
        <Icon of="folder" size={14} />
        {t('newProjectModal.useExistingFolder')}
        <DesktopTag />
      </Button>
      <DesktopOfferDialog
        feature={isOpen ? 'local_folder' : null}
        entry="new_project"
        onClose={() => setIsOpen(false)}
      />
    </>
  )
}
