import { arch, hostname, platform } from 'node:os'
import { basename } from 'node:path'
import { asText } from '../../shared/json'
import type { Computer as ComputerRecord } from '../../shared/answers/coding/computers'
import type { Collection } from '../../node/collection'
import { findProgram } from '../../node/find-program'

const ID = 'local'
const SYSTEM = platform()

/** The computer that tasks run on, which here is this one alone. */
export interface Computer {
  readonly name: () => string
  readonly rename: (name: string) => Promise<unknown>
  readonly record: (activeRuns: number) => ComputerRecord
  readonly shells: readonly string[]
}

export function openComputer(computers: Collection, release: string): Computer {
  const known = SYSTEM === 'win32' ? ['pwsh', 'powershell', 'cmd'] : ['bash', 'zsh', 'fish']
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
        platform: SYSTEM === 'win32' ? 'windows' : SYSTEM === 'darwin' ? SYSTEM : 'linux',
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
