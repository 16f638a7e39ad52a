import { diagnostic } from '../../../shared/diagnostics'
import { englishApp } from '../../../shared/i18n/english'
import type { ServerStartResult } from '../../../shared/ipc-records'
import { hasPendingCredentialClear } from '../../home/pending-credential-clear'
import { type HealthProbe, probeHealthOnce } from '../server-health'
import { moveToFreePort } from '../server-port'
import { server, startFailed } from '../server-state'
import { lastServer } from './last-server'
import { currentOwnerToken, isOwnerTokenOurs } from './owner'
import {
  endServersOnPort,
  findPortHolders,
  isHeldByPerson,
  isPortFree,
  ownerOfServer,
} from './port-holders'
import { endGroup } from '../../../node/process-tree'
import { currentStores } from './stores'

/** A server that is in the way: the one whose stores still hold a sign-out's keys, or any of ours. */
type Orphan = 'credential-clear' | 'not-spawned'

const LOG = 'main.server-process'
/** Also a busy server gets to say whose it is, before it is taken for a leftover. */
const OWNER_PROBE_MS = 3000
const ORPHAN_GRACE_MS = 6000

/**
 * Makes room for the server that is about to start: ends what an earlier run left, and goes round
 * programs that are not ours. Answers the failure when neither can be done.
 */
export async function clearPort(pinned: boolean): Promise<ServerStartResult | null> {
  return (await clearLastServer()) ?? (await clearOwnPort(pinned))
}

/** What a killed app left: two servers on the same stores would damage them. */
async function clearLastServer(): Promise<ServerStartResult | null> {
  const last = lastServer()
  if (last === null) return null
  const { port, pid } = last
  // In the middle of its start it has no port yet by which to find it.
  const startedFor = await ownerOfServer(pid)
  if (startedFor !== null && isOwnerTokenOurs(startedFor)) await endGroup(pid, ORPHAN_GRACE_MS)
  if (port === server.port || (await isPortFree(port))) return null
  const { owner } = await probeHealthOnce(port, OWNER_PROBE_MS)
  if (owner === null || !isOwnerTokenOurs(owner)) return null
  if ((await endServersOnPort(port)) || !(await isHeldByPerson(port))) return null
  return orphanRemains(port, 'not-spawned')
}

async function clearOwnPort(pinned: boolean): Promise<ServerStartResult | null> {
  const { port } = server
  if (await isPortFree(port)) return null

  const probe = await probeHealthOnce(port, OWNER_PROBE_MS)
  const isForeign = probe.owner !== null && !isOwnerTokenOurs(probe.owner)
  if (!isForeign) {
    const orphan = findOrphan(probe)
    if (await endServersOnPort(port)) {
      diagnostic(LOG, 'INFO', 'server_reaped_an_orphan_holding_port_before_spawn_pid')
      return null
    }
    // The health route tells everybody the owner's mark, so another person's program may repeat it.
    if (orphan && (await isHeldByPerson(port))) return orphanRemains(port, orphan)
  }
  if (!pinned && (await moveToFreePort())) return null

  const [pid] = await findPortHolders(port)
  const holder = pid === undefined ? '?' : String(pid)
  const reason = englishApp('serverStatus.portHeld', { pid: holder, port: String(port) })
  return startFailed(null, reason, { port, portHolderPid: pid ?? null })
}

/**
 * A server that already runs is never adopted: only the process that spawned it knows the values it
 * was launched with. Null when the server on the port is not provably that of the current stores.
 */
function findOrphan(probe: HealthProbe): Orphan | null {
  if (probe.state !== 'compatible' || probe.owner !== currentOwnerToken()) return null
  if (hasPendingCredentialClear(currentStores().storeRoot)) {
    const event =
      'server_not_adopting_the_running_instance_its_store_has_a_pending_credential_clear'
    diagnostic(LOG, 'INFO', event)
    return 'credential-clear'
  }
  diagnostic(LOG, 'INFO', 'server_replacing_a_running_instance_this_process_did_not_spawn')
  return 'not-spawned'
}

async function orphanRemains(port: number, orphan: Orphan): Promise<ServerStartResult> {
  diagnostic(LOG, 'ERROR', 'server_pid')
  const [pid] = await findPortHolders(port)
  const failed = `The previous Brisel server on port ${port} could not be stopped`
  const details = { port, portHolderPid: pid ?? null }
  return orphan === 'credential-clear'
    ? startFailed(orphan, `${failed}, so its saved keys could not be cleared.`, details)
    : startFailed(null, `${failed}.`, details)
}
