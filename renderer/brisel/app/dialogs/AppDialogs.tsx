import { useState } from 'react'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { SearchPalette } from '../../components/shell/SearchPalette'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import { openedArtifact } from '../../state/artifacts/opened'
import { settingsPlace } from '../../state/settings-dialog'
import { searchOpen } from '../../state/store/frame'
import { openSearchResult, recentResults, search } from '../search'
import { DialogHost } from './DialogHost'

/** What opens above the screens, whichever of them is shown. */
export function AppDialogs() {
  return (
    <>
      <Search />
      <Settings />
      <Artifact />
      <DialogHost />
    </>
  )
}

function Search() {
  const open = useStore(searchOpen)
  return (
    <SearchPalette
      open={open}
      onClose={() => searchOpen.set(false)}
      onSearch={search}
      onSelect={openSearchResult}
      recents={open ? recentResults() : []}
    />
  )
}

const ArtifactViewer = createPart(
  async () => (await import('../../views/artifact/ArtifactViewer')).ArtifactViewer,
)

const DocViewer = createPart(
  async () => (await import('../../documents/viewer/DocViewer')).DocViewer,
)

/** Stays once it has been open, so that it can leave the screen as it came. */
function Artifact() {
  const opened = useStore(openedArtifact)
  const [isDoc, setIsDoc] = useState<boolean | null>(null)
  const isDocNow = opened ? isDocArtifact(opened.artifact) : isDoc
  if (isDocNow !== isDoc) setIsDoc(isDocNow)
  if (isDocNow === null) return null
  return isDocNow ? <DocViewer /> : <ArtifactViewer />
}

const SettingsDialog = createPart(
  async () => (await import('../../views/settings/SettingsDialog')).SettingsDialog,
)

/** For the time before somebody opens them. */
export const loadSettings = SettingsDialog.load

/** Stays once it has been open, so that it can leave the screen as it came. */
function Settings() {
  const isOpen = useStore(settingsPlace) !== null
  const [wasOpen, setWasOpen] = useState(false)
  if (isOpen && !wasOpen) setWasOpen(true)
  return wasOpen && <SettingsDialog />
}
