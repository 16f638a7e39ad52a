import { useState } from 'react'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { SearchPalette } from '../../components/shell/SearchPalette'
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

function Artifact() {
  const isOpen = useStore(openedArtifact) !== null
  const [wasOpen, setWasOpen] = useState(false)
  if (isOpen && !wasOpen) setWasOpen(true)
  return wasOpen && <ArtifactViewer />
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
