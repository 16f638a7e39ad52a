/**
 * Whether a launch may run at all. An installed build refuses switches through which another
 * program of the same person could read or steer it. Proxy switches are fine.
 */
const DENIED_LAUNCH_SWITCHES = [
  'remote-debugging-port',
  'remote-debugging-pipe',
  'renderer-cmd-prefix',
  'utility-cmd-prefix',
  'gpu-launcher',
  'browser-subprocess-path',
  'zygote-cmd-prefix',
  'ignore-certificate-errors',
  'ignore-certificate-errors-spki-list',
  'log-net-log',
  'ssl-key-log-file',
] as const

/** Deleted, not refused: the app still starts for somebody who set it, and no child inherits it. */
const SCRUBBED_LAUNCH_ENV = ['SSLKEYLOGFILE'] as const

export function scrubLaunchEnv(env: Record<string, string | undefined>, packaged: boolean): void {
  if (packaged) for (const name of SCRUBBED_LAUNCH_ENV) delete env[name]
}

/** The first switch for which this launch is refused, or null. */
export function deniedLaunchSwitch(launch: {
  readonly packaged: boolean
  readonly hasSwitch: (name: string) => boolean
  readonly inspectorActive: boolean
}): string | null {
  if (!launch.packaged || launch.inspectorActive) return null
  return DENIED_LAUNCH_SWITCHES.find((name) => launch.hasSwitch(name)) ?? null
}
