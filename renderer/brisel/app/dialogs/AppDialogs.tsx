/*
 * Mounts what can open above the screens and loads the larger parts by dynamic import. Stores say
 * what is open; each wrapper reads its store and keeps its part mounted after closing, so that it
 * can leave the screen. Questions from the agent's pages take another way: the host reports one,
 * openDialog shows it through DialogHost, and the answer goes back to the host.
 */
import { useEffect, useState } from 'react'
import type { BrowserDialog } from '../../../../shared/ipc-records'
import { createPart } from '../../../lib/part'
import { useStore } from '../../../lib/store'
import { useLast } from '../../../lib/use-last'
import { host } from '../../../platform/host'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import { openedArtifact } from '../../state/artifacts/opened'
import { awaitedShare } from '../../state/artifacts/shared-preview'
import { openDialog } from '../../state/dialogs'
import { settingsPlace } from '../../state/settings-dialog'
import { searchOpen } from '../../state/store/frame'
import { toastsWanted } from '../../state/store/toasts'
import { DialogHost } from './DialogHost'

/** A page of the agent stands still under its question until the person has answered. */
async function askForPage(dialog: BrowserDialog | null): Promise<void> {
  // The host may also report null, which asks nothing and gets no answer.
  if (!dialog) return
  const load = async () => (await import('./PageQuestion')).PageQuestion
  const answer = await openDialog('page-question', load, { dialog })
  // A dialog closed without an answer is sent as a refusal, so that the page does not wait for
  // ever.
  host.answerPageDialog(answer ?? { accept: false })
}

/** What opens above the screens, whichever of them is shown. */
export function AppDialogs() {
  useEffect(() => host.onPageDialog((dialog) => void askForPage(dialog)), [])
  return (
    <>
      <Search />
      <Settings />
      <Artifact />
      <SharedArtifact />
      <DialogHost />
      {useStore(toastsWanted) && <Toasts />}
    </>
  )
}

const Toasts = createPart(async () => (await import('../../components/shell/toasts')).Toasts)

const SearchDialog = createPart(async () => (await import('./Search')).Search)

/** What has been open once stays, so that it can leave the screen as it came. */
function useWasOpen(isOpen: boolean): boolean {
  const [wasOpen, setWasOpen] = useState(false)
  // Set while drawing, not in an effect: React then draws this component again at once, before its
  // children. The check of wasOpen keeps that from repeating. Once true it stays true, so open,
  // closed, open gives one lasting mount.
  if (isOpen && !wasOpen) setWasOpen(true)
  return wasOpen
}

function Search() {
  return useWasOpen(useStore(searchOpen)) && <SearchDialog />
}

const ArtifactViewer = createPart(
  async () => (await import('../../views/artifact/ArtifactViewer')).ArtifactViewer,
)

const DocViewer = createPart(
  async () => (await import('../../documents/viewer/DocViewer')).DocViewer,
)

/** Stays what it was while it leaves the screen. */
function Artifact() {
  const opened = useStore(openedArtifact)
  const shown = useLast(opened)
  if (!shown) return null
  // Chosen from the kept artifact, since the opened one is null while the viewer leaves. The key
  // gives each opening with a new number a fresh viewer, with no state left from the one before.
  const Viewer = isDocArtifact(shown.artifact) ? DocViewer : ArtifactViewer
  return <Viewer key={shown.number} opened={shown} isOpen={opened !== null} />
}

const SharedArtifactDialog = createPart(
  async () => (await import('../../components/artifact/SharedArtifactDialog')).SharedArtifactDialog,
)

function SharedArtifact() {
  const awaited = useStore(awaitedShare)
  const target = useLast(awaited)
  // Nothing is drawn until a first share is awaited. After that the last target stays, and only
  // the open flag turns false.
  return target && <SharedArtifactDialog open={awaited !== null} target={target} />
}

const SettingsDialog = createPart(
  async () => (await import('../../views/settings/SettingsDialog')).SettingsDialog,
)

/** For the time before somebody opens them. */
export const loadDialogs = (): Promise<unknown> =>
  Promise.all([SearchDialog.load(), SettingsDialog.load()])

function Settings() {
  return useWasOpen(useStore(settingsPlace) !== null) && <SettingsDialog />
}
