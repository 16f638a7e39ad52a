/*
 * Shows one label for the whole set of running versions, with marks and callouts when the parts
 * drift apart, the shell is too old or macOS holds it back. useVersions supplies the data piece by
 * piece, so the row must draw with any piece still missing. The same object, with the verdicts
 * reached here, is turned into the rows of the foldable Details, which can be copied as text.
 */
import { useState } from 'react'
import { SOURCE_LOCALE } from '../../../../../shared/i18n/locales'
import { STOCK_SHORT_NAME } from '../../../../../shared/product-name'
import {
  MIN_MACOS_FOR_LATEST_SHELL,
  MIN_SUPPORTED_SHELL,
  SUPPORTED_SHELL_WINDOW_DAYS,
  deriveShellOsCappedNotice,
} from '../../../../../shared/updates/shell-support'
import {
  calverDate,
  DAY_MS,
  releaseWeekStart,
  SKEW_WARN_DAYS,
  type CalVer,
  type UnifiedVersion,
} from '../../../../../shared/updates/version'
import { brandProductName } from '../../../../lib/product-name'
import { currentUiLocale, fullStop, useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Button, Callout, Icon } from '../../../../ui'
import { versionDiagnosticsRows, type DiagnosticsRow } from '../../../components/chat/diagnostics'
import { useCopy } from '../../../components/common/use-copy'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { useVersions } from './use-versions'
import '../layout/layout.css'
import './updates.css'

/**
 * The formatter is made anew on each call, so it follows the locale in use at that moment. The
 * fixed UTC zone keeps the calendar day the same for everybody: midnight UTC on 5 May would
 * otherwise read as 4 May in New York.
 */
const days = () =>
  new Intl.DateTimeFormat(currentUiLocale(), { dateStyle: 'medium', timeZone: 'UTC' })

const dayOf = (version: CalVer): string => days().format(calverDate(version))

/** From the day on which the release was frozen. */
function weekOf({ newest, cycleRange }: UnifiedVersion): string {
  // The source locale takes the range text that comes with the unified version. Other locales work
  // it out from the newest version, since that text is not written for them.
  if (currentUiLocale() === SOURCE_LOCALE) return cycleRange
  const start = releaseWeekStart(calverDate(newest))
  // Both ends of the range are shown, so a seven-day week ends six days after its start: a start
  // on the 4th gives the 10th.
  return days().formatRange(start, new Date(start.getTime() + 6 * DAY_MS))
}

/** One release week for everything that runs, and the parts for those who want to know. */
export function VersionRow() {
  const t = useTexts('settingsSystem')
  const app = useTexts('app')
  const versions = useVersions()
  // unified may be empty, in which case the bold label falls back to the shell version and then to
  // a dash. The out-of-sync mark appears from SKEW_WARN_DAYS on, that value included.
  const { unified, shell, support } = versions
  // Details is mounted only while this is true, so its copy state starts afresh at each opening.
  const [isOpen, setIsOpen] = useState(false)
  // Until the verdict arrives support is null and this is false, so no warning flashes up early.
  // TypeScript also uses this constant to narrow support, which is what lets latestShellVersion be
  // read further down; an inline copy of the test elsewhere would not carry that over.
  const isTooOld = support?.status === 'too-old'
  const capped = deriveShellOsCappedNotice(support, app)
  // Null means there is no cap to show. The number feeds both the mark beside the shell version
  // and the diagnostics rows, so the two agree.
  const macos = support?.status === 'os-capped' ? support.macosMajor : null
  return (
    <SettingsRow
      wide
      title={t('updates.currentVersion.title')}
      subtitle={host.offers.updates && t('updates.currentVersion.subtitle')}
    >
      <p className="version">
        <b
          title={
            unified
              ? t('updates.currentVersion.releaseWeek', { range: weekOf(unified) })
              : undefined
          }
        >
          {unified?.label ?? (shell || '—')}
        </b>
        {unified && unified.skewDays >= SKEW_WARN_DAYS && (
          <Mark title={t('updates.currentVersion.outOfSyncHint', { days: unified.skewDays })}>
            {t('updates.currentVersion.outOfSync')}
          </Mark>
        )}
        {unified && t('updates.currentVersion.built', { date: dayOf(unified.newest) })}
      </p>
      <p className="setting-note">
        {t('updates.currentVersion.appShell')} {shell || '—'}{' '}
        {isTooOld && (
          <Mark
            title={t('updates.currentVersion.tooOldHint', {
              minVersion: MIN_SUPPORTED_SHELL,
              days: SUPPORTED_SHELL_WINDOW_DAYS,
              latestVersion: support.latestShellVersion,
            })}
          >
            {t('updates.currentVersion.tooOld')}
          </Mark>
        )}
        {macos !== null && (
          <Mark
            title={t('updates.currentVersion.osCappedHint', {
              minMacos: MIN_MACOS_FOR_LATEST_SHELL,
            })}
          >
            {t('updates.currentVersion.osCapped', { macos })}
          </Mark>
        )}
      </p>
      {isTooOld && (
        <Callout variant="warning">
          {t('updates.currentVersion.tooOldAlert', {
            product: brandProductName(STOCK_SHORT_NAME),
            version: support.latestShellVersion,
          })}
        </Callout>
      )}
      {capped && (
        <Callout variant="warning">
          <b>{capped.title + fullStop()}</b> {capped.body}
        </Callout>
      )}
      <button
        type="button"
        className="link version-toggle"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {t(isOpen ? 'updates.currentVersion.hideDetails' : 'updates.currentVersion.showDetails')}
      </button>
      {isOpen && (
        <Details
          rows={versionDiagnosticsRows({
            ...versions,
            shellTooOld: isTooOld,
            osCappedMacosMajor: macos,
            untold:
              versions.serverState === 'ok'
                ? undefined
                : t(`updates.backendVersion.${versions.serverState}`),
          })}
        />
      )}
    </SettingsRow>
  )
}

/**
 * The short word stays visible and the longer explanation goes into the title, shown on hover.
 */
const Mark = (props: { readonly title: string; readonly children: string }) => (
  <span className="version-mark" title={props.title}>
    {props.children}
  </span>
)

const COPIED_MS = 1500
/**
 * Turns the state from useCopy into the last part of a text key, so 'failed' leads to
 * updates.currentVersion.copyFailed. The button label and the output for screen readers both use
 * it and so say the same; a new copy state needs an entry here.
 */
const COPY_TEXTS = { idle: 'copy', copied: 'copied', failed: 'copyFailed' } as const

/**
 * Rows are keyed by their label, so labels must be unique within the list.
 */
function Details({ rows }: { readonly rows: readonly DiagnosticsRow[] }) {
  const t = useTexts('settingsSystem')
  const { state, copy, forget } = useCopy(COPIED_MS)
  // The copied text is built from the very rows on display, one per line: labels A and B with
  // values 1 and 2 become "A: 1" and "B: 2" on two lines.
  const text = rows.map(({ label, value }) => `${label}: ${value}`).join('\n')
  return (
    <>
      <dl className="versions mono">
        {rows.map(({ label, value }) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <div>
        <Button
          size="xs"
          variant="subtle"
          className="versions-copy"
          onClick={() => void copy(text)}
          onBlur={() => {
            // A failure message is dropped when focus leaves the button, so it is not still there
            // when the user comes back. The copied state is left alone here.
            if (state === 'failed') forget()
          }}
        >
          <Icon of={state === 'copied' ? 'check' : 'copy'} size={12} />
          {t(`updates.currentVersion.${COPY_TEXTS[state]}`)}
        </Button>
        <output className="unseen">
          {state !== 'idle' && t(`updates.currentVersion.${COPY_TEXTS[state]}`)}
        </output>
      </div>
    </>
  )
}
