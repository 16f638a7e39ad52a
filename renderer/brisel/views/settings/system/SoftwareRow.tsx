/*
 * Lets people look for newer versions and shows the one way forward that fits: a restart into a
 * downloaded update, the progress of the shell's own updater, or an installer to download. Three
 * sources are weighed in UpdateRow: the result of a check made here, the offer kept in a store,
 * and the live snapshot of the updater. A shell update goes before the others, so the restart box
 * stays hidden while one is pending. The smaller components only draw what UpdateRow has chosen,
 * apart from the installer box, which remembers what it has opened.
 */
import { useState, type ReactNode } from 'react'
import type { ShellUpdateSnapshot, UpdateCheckResult } from '../../../../../shared/ipc-records'
import { STOCK_PRODUCT_NAME, STOCK_SHORT_NAME } from '../../../../../shared/product-name'
import {
  abortedInstallHint,
  debInstallStep,
  shellAutoOwnsBanner,
} from '../../../../../shared/updates/update-banner'
import { brandProductName } from '../../../../lib/product-name'
import { formatList, useTexts } from '../../../../lib/i18n'
import { emphasised } from '../../../../lib/i18n/emphasised'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Button, Icon } from '../../../../ui'
import {
  downloadShellAutoUpdate,
  downloadShellUpdate,
  installShellAutoUpdate,
  restartForUpdate,
  retryShellAutoUpdate,
  shellUpdate,
  updateStatus,
  useShellAutoUpdate,
} from '../../../state/data/app-updates'
import { SettingsRow } from '../layout/SettingsSectionCard'
import '../layout/layout.css'
import './updates.css'

/**
 * Stands in for a check that rejects. As offline is false, the row says that the check failed, not
 * that the network is missing.
 */
const CHECK_FAILED: UpdateCheckResult = {
  ok: false,
  offline: false,
  updateAvailable: false,
  uiUpdateAvailable: false,
  serverUpdateAvailable: false,
  shellUpdateAvailable: false,
}

/** How newer versions come. */
export function SoftwareRow() {
  const t = useTexts('settingsSystem')
  // Where the host offers no updates, the row is text alone, and none of the update hooks below
  // are run.
  if (host.offers.updates) return <UpdateRow />
  return (
    <SettingsRow
      wide
      title={t('updates.software.title')}
      subtitle={t('updates.software.asPackages')}
    />
  )
}

/** Looks for newer versions, and leads to them. */
function UpdateRow() {
  const t = useTexts('settingsSystem')
  const [isChecking, setIsChecking] = useState(false)
  const [found, setFound] = useState<UpdateCheckResult | null>(null)
  const [isFromSource, setIsFromSource] = useState(false)
  const restart = useRestart()
  const snapshot = useShellAutoUpdate()
  const offer = useStore(shellUpdate)
  const phase = snapshot?.phase
  // Without a snapshot the phase is undefined, which counts as not active. 'failed' does count as
  // active, so its box with the error is shown.
  const isAutoActive = phase !== undefined && !['disabled', 'idle', 'complete'].includes(phase)
  // A successful check overrules the stored offer, even when it finds no shell update. Before a
  // check, or after a failed one, the offer decides.
  const isShellKnown = found?.ok ? found.shellUpdateAvailable : offer !== null
  // The installer steps aside while the updater is at work. With an offer and no check, 'idle'
  // gives true, 'downloading' gives false, and 'failed' gives true again, so the manual way
  // appears below the failure.
  const hasInstaller = isShellKnown && (!isAutoActive || phase === 'failed')
  const isShellFirst = shellAutoOwnsBanner(snapshot) || hasInstaller
  // Clears the last result and the last restart failure first, so that no old message stands
  // beside the new search.
  const check = async () => {
    setIsChecking(true)
    setFound(null)
    restart.forget()
    const result = await host.checkForUpdates().catch(() => CHECK_FAILED)
    // Asked only after a failed check, since a successful one proves that updates can be looked
    // for. It is set before the result, so the message is never drawn with the flag of an earlier
    // check.
    setIsFromSource(!result.ok && (await hasNoUpdater()))
    setFound(result)
    setIsChecking(false)
  }
  return (
    <SettingsRow wide title={t('updates.software.title')} subtitle={t('updates.software.subtitle')}>
      <div className="update-check">
        <Button
          size="sm"
          focusableWhenDisabled
          disabled={isChecking || restart.isRunning}
          onClick={() => void check()}
        >
          {t(isChecking ? 'updates.software.checking' : 'updates.software.check')}
        </Button>
        <output>{found && <CheckResult {...{ found, isFromSource }} />}</output>
      </div>
      {found?.ok && !isShellFirst && (found.uiUpdateAvailable || found.serverUpdateAvailable) && (
        <UpdateReady found={found} restart={restart} />
      )}
      {snapshot && isAutoActive && <ShellUpdateBox snapshot={snapshot} />}
      {hasInstaller && (
        <InstallerBox
          version={found?.shellVersion ?? offer?.version}
          address={found?.shellDownloadUrl ?? offer?.downloadUrl}
          isAfterFailure={phase === 'failed'}
        />
      )}
      {restart.hasFailed && (
        <p className="setting-note" data-tone="warning" role="alert">
          {t('updates.software.applyFailed')}
        </p>
      )}
    </SettingsRow>
  )
}

/** Only a release starts its updater. A page that came as an update says that updates do come. */
async function hasNoUpdater(): Promise<boolean> {
  // A snapshot that can't be fetched becomes null, which has no disabled reason, so the answer is
  // then false and the plain failure text is shown.
  const [snapshot, { source }] = await Promise.all([
    host.getShellAutoUpdate().catch(() => null),
    host.getVersionInfo(),
  ])
  return snapshot?.disabledReason === 'not-initialized' && source !== 'ota'
}

/** Where it fails, the settings may have closed: the failure stays for whoever opens them again. */
function useRestart() {
  const [isRunning, setIsRunning] = useState(false)
  const status = useStore(updateStatus)
  // Holds the very status object that was dismissed. The comparison below is by identity, so a
  // later failure with a new object is shown even if its contents are the same.
  const [forgotten, forget] = useState<typeof status>(null)
  // Read from the store and not from the call in start, so it outlives this component.
  const hasFailed = status?.phase === 'error' && status !== forgotten
  const start = async (found: UpdateCheckResult) => {
    setIsRunning(true)
    await restartForUpdate({
      version: found.uiVersion ?? found.serverVersion,
      serverUpdate: found.serverUpdateAvailable,
    })
    setIsRunning(false)
  }
  return { isRunning, hasFailed, start, forget: () => forget(status) }
}

interface CheckResultProps {
  readonly found: UpdateCheckResult
  readonly isFromSource: boolean
}

/**
 * The order of the cases matters: a source build also has a failed check, so it must be told apart
 * before the general failure text.
 */
function CheckResult({ found, isFromSource }: CheckResultProps) {
  const t = useTexts('settingsSystem')
  if (isFromSource) {
    return <span className="setting-note">{t('updates.software.fromSource')}</span>
  }
  if (!found.ok) {
    return (
      <span className="setting-note" data-tone="warning">
        {t(found.offline ? 'updates.software.offline' : 'updates.software.checkFailed')}
      </span>
    )
  }
  // With an update at hand nothing is said here, because the boxes below the button lead on to it.
  return found.updateAvailable ? null : (
    <span className="setting-note">
      <Icon of="check" size={12} /> {t('updates.software.upToDate')}
    </span>
  )
}

interface UpdateBoxProps {
  readonly title: string
  readonly hint: ReactNode
  readonly isWarning?: boolean
  readonly children?: ReactNode
}

const UpdateBox = ({ title, hint, isWarning = false, children }: UpdateBoxProps) => (
  <div className="update-box">
    <div className="grow">
      <b>{title}</b>
      <p className="setting-note" data-tone={isWarning ? 'warning' : undefined}>
        {hint}
      </p>
    </div>
    {children}
  </div>
)

interface UpdateReadyProps {
  readonly found: UpdateCheckResult
  readonly restart: ReturnType<typeof useRestart>
}

function UpdateReady({ found, restart }: UpdateReadyProps) {
  const t = useTexts('settingsSystem')
  // An empty version is replaced too, not just a missing one, so the sentence keeps a readable
  // word in that place.
  const versionOf = (version?: string) => version || t('updates.software.newVersion')
  const part = found.serverComponent === 'vekko-agent' ? 'agentPart' : 'serverPart'
  // Each part that has no update yields false and is filtered out. With a server update alone the
  // list has one entry; with neither it is empty, and the hint falls back to its general wording.
  const changes = [
    found.serverUpdateAvailable &&
      t(`updates.software.${part}`, { version: versionOf(found.serverVersion) }),
    found.uiUpdateAvailable &&
      t('updates.software.uiPart', { version: versionOf(found.uiVersion) }),
  ].filter((change) => change !== false)
  const label = () => {
    // Comes before the failure, because the error of the last attempt may still be in the store
    // while a new one runs.
    if (restart.isRunning) return t('updates.software.restarting')
    return t(restart.hasFailed ? 'updates.software.tryAgain' : 'updates.software.restartNow')
  }
  return (
    <UpdateBox
      title={t('updates.software.updateReady')}
      hint={
        changes.length === 0
          ? t('updates.software.restartToApply')
          : emphasised(
              (list) => t('updates.software.restartToApplyWith', { changes: list }),
              <span className="update-changes">{formatList(changes)}</span>,
            )
      }
    >
      <Button
        size="sm"
        variant="primary"
        busy={restart.isRunning}
        onClick={() => void restart.start(found)}
      >
        {label()}
      </Button>
    </UpdateBox>
  )
}

/** What the shell's own updater does, and the step that it waits for. */
function ShellUpdateBox({ snapshot }: { readonly snapshot: ShellUpdateSnapshot }) {
  const t = useTexts('settingsSystem')
  const app = useTexts('app')
  const product = brandProductName(STOCK_SHORT_NAME)
  const working = t('updates.software.auto.workingHint', { product })
  // Shared by the phases that wait for the person. The retry alone passes false and gets the
  // default look.
  const button = (label: string, act: () => Promise<void>, isPrimary = true) => (
    <Button size="sm" variant={isPrimary ? 'primary' : 'default'} onClick={() => void act()}>
      {label}
    </Button>
  )
  switch (snapshot.phase) {
    case 'checking':
      return <UpdateBox title={t('updates.software.auto.checking')} hint={working} />
    case 'available': {
      // The mode changes the hint only; the button starts the same download in both cases.
      const isManual = snapshot.mode === 'manual'
      const hint = isManual ? 'availableManualHint' : 'availableHint'
      return (
        <UpdateBox
          title={t('updates.software.auto.available')}
          hint={t(`updates.software.auto.${hint}`)}
        >
          {button(t('updates.software.auto.download'), downloadShellAutoUpdate)}
        </UpdateBox>
      )
    }
    case 'downloading': {
      // Stays undefined until there is progress. The test below is against undefined and not for
      // truth, so 0 is shown as a percentage; 41.6 becomes 42.
      const percent = snapshot.progress && Math.round(snapshot.progress.percent)
      const title =
        percent === undefined
          ? t('updates.software.auto.downloading')
          : t('updates.software.auto.downloadingPercent', { percent })
      return <UpdateBox title={title} hint={working} />
    }
    case 'ready-to-install': {
      // An error code in this phase marks an install that was broken off. The update is still
      // ready, so the button calls the same install again and only the wording and tone change.
      const isAborted = snapshot.errorCode !== undefined
      const hint = isAborted
        ? abortedInstallHint(snapshot.errorMessage, app)
        : t('updates.software.auto.readyHint', { product })
      const label = isAborted ? 'updates.software.tryAgain' : 'updates.software.restartNow'
      return (
        <UpdateBox title={t('updates.software.auto.ready')} hint={hint} isWarning={isAborted}>
          {button(t(label), installShellAutoUpdate)}
        </UpdateBox>
      )
    }
    case 'installing':
      return <UpdateBox title={t('updates.software.auto.installing')} hint={working} />
    case 'failed':
      return (
        <UpdateBox
          title={t('updates.software.auto.failed')}
          hint={snapshot.errorMessage || t('updates.software.auto.failedHint')}
          isWarning
        >
          {snapshot.recoverable &&
            button(t('updates.software.auto.retry'), retryShellAutoUpdate, false)}
        </UpdateBox>
      )
    // UpdateRow leaves these same three phases out of isAutoActive, so the two lists must be
    // changed together.
    case 'disabled':
    case 'idle':
    case 'complete':
      return null
  }
}

interface InstallerBoxProps {
  readonly version: string | undefined
  readonly address: string | undefined
  readonly isAfterFailure: boolean
}

/** A newer shell that the person installs. */
function InstallerBox({ version, address, isAfterFailure }: InstallerBoxProps) {
  const t = useTexts('settingsSystem')
  const app = useTexts('app')
  // Keeps the version and not a plain flag. After opening 2.1.0, an offer of 2.2.0 no longer
  // matches, and the box asks for a download afresh.
  const [opened, setOpened] = useState<string | undefined>()
  // Without this first test, an unknown version would equal the initial undefined and count as
  // opened before any click.
  const isOpened = version !== undefined && opened === version
  // A failed updater goes first, whatever the platform. After that, Linux gets a text with an
  // install step for the package, which the other platforms do without.
  const hint = () => {
    if (isAfterFailure) return t('updates.software.manualAfterFailure')
    const product = STOCK_PRODUCT_NAME
    if (host.getPlatform() !== 'linux') {
      const key = isOpened ? 'installerDownloading' : 'downloadInstallerHint'
      return t(`updates.software.${key}`, { product })
    }
    const key = isOpened ? 'installerDownloadingDeb' : 'downloadInstallerHintDeb'
    return t(`updates.software.${key}`, { product, step: debInstallStep(version, app) })
  }
  return (
    <UpdateBox
      title={
        version
          ? t('updates.software.newAppVersion', { version })
          : t('updates.software.auto.available')
      }
      hint={hint()}
    >
      <Button
        size="sm"
        variant={isOpened ? 'subtle' : 'primary'}
        onClick={() => {
          downloadShellUpdate(address)
          setOpened(version)
        }}
      >
        {t(isOpened ? 'updates.software.downloadAgain' : 'updates.software.downloadInstaller')}
      </Button>
    </UpdateBox>
  )
}
