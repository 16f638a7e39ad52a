import { BUILD_HOSTED_DOMAIN } from '../../shared/build-channel.gen'
import { SKEW_WARN_DAYS, unifiedVersion } from '../../shared/updates/version'
import { getAppDisplayVersion } from '../home/app-version'
import { fetchHealth } from '../server/server-state'
import { getCachedVersion } from '../updates/page/ui-cache'

interface ComponentVersions {
  readonly shell: string
  /** The page's own version, when it is newer than the one that ships with the app. */
  readonly ui: string | null
  readonly server: string | null
  readonly agent: string | null
}

export function aboutText({ shell, ui, server, agent }: ComponentVersions): string {
  const unified = unifiedVersion([ui ?? shell, server, agent])
  const skew = unified?.skewDays ?? 0
  return [
    `Version ${unified?.label ?? shell}`,
    'By Tasmery',
    '',
    'Autonomous AI Briseler',
    `https://${BUILD_HOSTED_DOMAIN}`,
    '',
    `App shell ${shell}`,
    ui === null ? `UI ${shell} (bundled)` : `UI ${ui} (OTA)`,
    ...(server === null ? [] : [`Server ${server}`]),
    ...(agent === null ? [] : [`Agent ${agent}`]),
    ...(skew < SKEW_WARN_DAYS ? [] : [`⚠ components out of sync (${skew} days apart)`]),
  ].join('\n')
}

/** Asked anew at every look: the server and the page change while the app runs. */
export async function currentAboutText(): Promise<string> {
  const health = await fetchHealth()
  const text = (value: unknown) => (typeof value === 'string' ? value : null)
  return aboutText({
    shell: getAppDisplayVersion(),
    ui: getCachedVersion(),
    server: text(health?.server_version),
    agent: text(health?.vekko_version),
  })
}
