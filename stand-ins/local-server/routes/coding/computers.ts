import { randomBytes } from 'node:crypto'
import { arch, hostname, platform } from 'node:os'
import { text } from '../../../http/calls'
import { json, notFound } from '../../../http/replies'
import { route } from '../../../http/router'
import type { Coding } from '../../coding/coding'
import { isActive } from '../../coding/records'
import type { Collection } from '../../store/collection'

const CODE_LASTS_S = 600

/** As the runtime names them. */
const PLATFORMS: Readonly<Record<string, string>> = { darwin: 'darwin', win32: 'windows' }

/** The computers that tasks can run on, which here is this one. */
export function computerRoutes({ engines, tasks }: Coding, computers: Collection, release: string) {
  const here = () => ({
    id: 'local',
    name: text(computers.get('local')?.name) || hostname(),
    is_local: true,
    status: 'online',
    last_seen_at: new Date().toISOString(),
    active_run_count: tasks.all().filter((task) => isActive(task.session())).length,
    capabilities: {
      platform: PLATFORMS[platform()] ?? 'linux',
      architecture: arch() === 'x64' ? 'x86_64' : arch(),
      runtime_version: `brisel-desktop-${release}`,
    },
  })
  const shells = platform() === 'win32' ? ['pwsh', 'powershell', 'cmd'] : ['bash', 'zsh', 'fish']
  return [
    route('GET /coding/engines', () => json(engines.all())),
    route('GET /coding/models', async ({ query }) =>
      json({ items: await engines.modelsOf(query.get('engineId') ?? '') }),
    ),
    route('GET /coding/terminal-shells', () =>
      json({
        items: [
          { id: 'auto', label: `Automatic (${shells[0]})` },
          ...shells.map((id) => ({ id, label: id })),
          { id: 'system', label: 'System default' },
        ],
      }),
    ),
    route('GET /coding/computers', () => json({ items: [here()] })),
    route('PATCH /coding/computers/{id}', async (call) => {
      if (call.params.id !== 'local') return notFound('This computer')
      await computers.put({ id: 'local', name: text((await call.json()).name) })
      return json(here())
    }),
    route('DELETE /coding/computers/{id}', () => notFound('This computer')),
    route('POST /coding/runtime/registration-token', () =>
      json({
        registration_token: randomBytes(9).toString('base64url').toUpperCase(),
        expires_in_seconds: CODE_LASTS_S,
      }),
    ),
  ]
}
