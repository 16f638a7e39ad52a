import { arch, hostname, platform } from 'node:os'
import { basename } from 'node:path'
import { asText } from '../../shared/json'
import type { Collection } from '../../node/collection'
import { findProgram } from '../../node/find-program'

/** As the runtime names them. */
const PLATFORMS: Readonly<Record<string, string>> = { darwin: 'darwin', win32: 'windows' }

const ID = 'local'

/** The computer that tasks run on, which here is this one alone. */
export interface Computer {
  readonly name: () => string
  readonly rename: (name: string) => Promise<unknown>
  readonly record: (activeRuns: number) => object
  readonly shells: readonly string[]
}

export function openComputer(computers: Collection, release: string): Computer {
  const known = platform() === 'win32' ? ['pwsh', 'powershell', 'cmd'] : ['bash', 'zsh', 'fish']
  // The first one opens where nobody has chosen: people are used to their own.
  const own = basename(process.env.SHELL ?? '')
  const shells = known
    .filter((shell) => findProgram(shell))
    .toSorted((a, b) => Number(b === own) - Number(a === own))
  const name = () => asText(computers.get(ID)?.name) || hostname()
  return {
    name,
    shells,
    rename: (given) => computers.put({ id: ID, name: given }),
    record: (activeRuns) => ({
      schema_version: 1,
      id: ID,
      name: name(),
      is_local: true,
      status: 'online',
      last_seen_at: new Date().toISOString(),
      active_run_count: activeRuns,
      capabilities: {
        platform: PLATFORMS[platform()] ?? 'linux',
        architecture: arch() === 'x64' ? 'x86_64' : arch(),
        runtime_version: `brisel-desktop-${release}`,
        protocol_versions: [1],
        agent_engines: ['codex', 'practice'],
        shells,
        has_git: true,
        has_terminal: true,
        supports_local_folders: true,
        max_concurrent_runs: null,
      },
    }),
  }
}
