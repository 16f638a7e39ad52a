import { useEffect } from 'react'
import { diagnostic } from '../../../shared/diagnostics'
import { useStore } from '../../lib/store'
import { accountSessionSync, host } from '../../platform/host'
import { useCurrentUser } from '../state/account/use-current-user'
import { ensureGeneralProject } from '../state/data/projects'
import { openServerHelp } from '../components/shell/open-dialogs'
import { projects, selectedProject } from '../state/store/projects'
import { selection } from '../state/store/selection'
import { health, isServerOnline } from '../state/store/server'
import { openSettings } from '../state/settings-dialog'
import { takePendingSettingsPage } from '../lib/settings/deep-link'

const SCOPE = 'renderer.brisel.hooks.useBootDecisions'
const HELP_AFTER_MS = 12_000

let wasHelpOffered = false
let wereSettingsOffered = false

/** What the App does once by itself when it sees how the server is. */
export function useBootDecisions(): void {
  const online = useStore(isServerOnline)
  useEffect(() => {
    if (online || wasHelpOffered || !host.isDesktop) return
    const timer = setTimeout(() => {
      wasHelpOffered = true
      void openServerHelp()
    }, HELP_AFTER_MS)
    return () => clearTimeout(timer)
  }, [online])

  // An account brings its own credential, however late. Who has signed in since the page began has one, too.
  const hasAccount = useCurrentUser() !== null || Boolean(accountSessionSync()?.accountId)
  const isUnconfigured = useStore(health)['config_ready'] === false && !hasAccount
  useEffect(() => {
    if (!online || !isUnconfigured || wereSettingsOffered || !host.isDesktop) return
    wereSettingsOffered = true
    openSettings('agent')
  }, [online, isUnconfigured])
  useEffect(() => {
    const asked = takePendingSettingsPage()
    if (asked) openSettings(asked.page, asked.section ?? undefined)
  }, [])

  // Everything that has no project of its own goes to the general one.
  const isSelectionMissing = useStore(selectedProject) === null
  const isOnProjects = useStore(selection).route === 'projects'
  const known = useStore(projects)
  useEffect(() => {
    if (!online || isOnProjects || !isSelectionMissing || known.length === 0) return
    void selectGeneralProject()
  }, [online, isOnProjects, isSelectionMissing, known])
}

let selecting: Promise<void> | null = null
let isSelected = false

/** Once in the App's life, or again after a failure. */
async function selectGeneralProject(): Promise<void> {
  if (isSelected) return
  selecting ??= ensureGeneralProject().then((general) => {
    selecting = null
    isSelected = general !== null
    if (!isSelected) diagnostic(SCOPE, 'WARNING', 'default_project_could_not_bootstrap_general')
    if (general && selectedProject.get() === null) selectedProject.set(general)
  })
  await selecting
}
