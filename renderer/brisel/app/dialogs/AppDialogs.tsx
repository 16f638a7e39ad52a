import { look, setSkin, setTheme } from '../../../lib/look/look'
import { useStore } from '../../../lib/store'
import { host } from '../../../platform/host'
import { ComingSoonDialog } from '../../components/shell/ComingSoonDialog'
import { MoveToProjectModal } from '../../components/shell/MoveToProjectModal'
import { SearchPalette } from '../../components/shell/SearchPalette'
import { ServerHelpModal } from '../../components/shell/ServerHelpModal'
import { ThemeModal } from '../../components/shell/ThemeModal'
import { moveTaskToProjectAndRefresh } from '../../state/actions/move-task'
import { openSearchResult, recentResults, search } from '../../state/actions/search'
import { handleServerStart, handleServerStop, serverActivity } from '../../state/data/local-server'
import {
  comingSoon,
  displaySettingsOpen,
  searchOpen,
  serverHelpOpen,
  taskToMove,
} from '../../state/store/frame'
import { projects } from '../../state/store/projects'
import { agentLabel, isServerOnline } from '../../state/store/server'
import { Confirmations } from './Confirmations'

/** What opens above the screens, whichever of them is shown. */
export function AppDialogs() {
  return (
    <>
      <Search />
      <DisplaySettings />
      {host.isDesktop && <ServerHelp />}
      <Confirmations />
      <MoveTask />
      <ComingSoon />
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

function DisplaySettings() {
  const { theme, skin, lockedByOrg } = useStore(look)
  return (
    <ThemeModal
      open={useStore(displaySettingsOpen)}
      onClose={() => displaySettingsOpen.set(false)}
      theme={theme}
      onThemeChange={setTheme}
      skin={skin}
      onSkinChange={setSkin}
      orgLocks={lockedByOrg}
    />
  )
}

function ServerHelp() {
  const activity = useStore(serverActivity)
  return (
    <ServerHelpModal
      open={useStore(serverHelpOpen)}
      onClose={() => serverHelpOpen.set(false)}
      onStart={handleServerStart}
      onStop={handleServerStop}
      serverOnline={useStore(isServerOnline)}
      serverBusy={activity !== null}
      serverBusyKind={activity ?? undefined}
      agentLabel={useStore(agentLabel)}
    />
  )
}

function MoveTask() {
  return (
    <MoveToProjectModal
      task={useStore(taskToMove)}
      projects={useStore(projects)}
      onClose={() => taskToMove.set(null)}
      onConfirm={moveTaskToProjectAndRefresh}
    />
  )
}

function ComingSoon() {
  const asked = useStore(comingSoon) ?? { feature: null }
  return <ComingSoonDialog {...asked} onClose={() => comingSoon.set(null)} />
}
