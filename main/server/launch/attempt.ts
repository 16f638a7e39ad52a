import { setTimeout as sleep } from 'node:timers/promises'
import { diagnostic } from '../../../shared/diagnostics'
import type { ServerStartResult } from '../../../shared/ipc-records'
import { loadBundledServerCredentials } from '../../keychain/credential-provisioning'
import { PENDING_CLEAR_FAILURE_LOG } from '../../home/pending-credential-clear'
import { judgeServer, newAppChallenge, newAppSecret, setServerTrust } from '../app-secret'
import { releaseRequestsHeldForStart } from '../request-hold'
import {
  clearServerCredentials,
  newServerCredentials,
  publishServerCredentials,
} from '../server-auth'
import { type HealthProbe, probeHealthOnce } from '../server-health'
import { noteChildGone, noteProved, noteSignalled, server, startFailed } from '../server-state'
import { handOver, type ServerChild, type ServerCommand, spawnServer } from './child'
import { endServersOnPort, findPortHolders } from './port-holders'
import { endTree } from '../../../node/process-tree'
import { noteServerClearsPendingCredentials } from './server-capability'
import {
  decideStartWait,
  serverStartRefusal,
  startFailureMessage,
  type StartWaitStep,
} from './start-wait'

const LOG = 'main.server-process'
const HEALTH_POLL_INTERVAL_MS = 250
/** A warm start takes less than a second: there, a quarter of one would be felt. */
const EAGER_POLL_INTERVAL_MS = 40
const EAGER_FOR_MS = 1000
const HEALTH_PROBE_TIMEOUT_MS = 1000
/** A dying process's last words may arrive after the news of its exit. */
const LAST_WORDS_MS = 250
const FAILED_TERM_GRACE_MS = 2000
const FAILED_KILL_GRACE_MS = 1000

const UNTRUSTED_SERVER_ERROR =
  'The backend did not prove it was started by this app, so it was stopped.'
const REAPED_ERROR = 'The backend was stopped while it was starting.'

/** Spawns the server and waits until it is proved to be the one of this very launch. */
export async function launchServer(
  command: ServerCommand,
  { capMs, reaps }: { readonly capMs: number; readonly reaps: number },
): Promise<ServerStartResult> {
  const clients = await loadBundledServerCredentials()
  // From here to the spawn nothing waits, so a quit cannot slip in between.
  if (server.reaps !== reaps) return startFailed(null, REAPED_ERROR, { port: server.port })
  const credentials = newServerCredentials()
  const child = spawnServer(command, { appSecret: newAppSecret(), ...credentials }, clients)
  if (typeof child === 'string') {
    const failure = { kind: 'spawn-error', spawnError: child, elapsedMs: 0 } as const
    const reason = startFailureMessage({ ...failure, exitCode: null, refusal: null })
    return startFailed('spawn-error', reason, { port: server.port })
  }

  const { step, probe, challenge } = await waitForHealth(child, capMs)
  if (step.action === 'fail') return failed(child, step.kind)
  const verdict = judgeServer(probe, challenge)
  setServerTrust(verdict, probe)
  if (verdict !== 'protected') return failed(child, 'untrusted')

  publishServerCredentials(credentials)
  releaseRequestsHeldForStart()
  noteProved(child.stores)
  if (child.exited) void handOver(child)
  noteServerClearsPendingCredentials(probe.clearsPendingCredentials)
  diagnostic(LOG, 'INFO', 'server_healthy_on_port_after_ms')
  return { ok: true, port: server.port }
}

interface Waited {
  readonly step: Exclude<StartWaitStep, { readonly action: 'poll' }>
  readonly probe: HealthProbe
  readonly challenge: string
}

async function waitForHealth(child: ServerChild, capMs: number): Promise<Waited> {
  for (;;) {
    const isFresh = performance.now() - child.startedAt < EAGER_FOR_MS
    const pause = isFresh ? EAGER_POLL_INTERVAL_MS : HEALTH_POLL_INTERVAL_MS
    await Promise.race([sleep(pause), child.over])
    const challenge = newAppChallenge()
    const probe = await probeHealthOnce(server.port, HEALTH_PROBE_TIMEOUT_MS, challenge)
    const isOurs = probe.owner === child.owner
    const step = decideStartWait({
      healthy: isOurs && probe.state === 'compatible',
      incompatible: (isOurs || probe.owner === null) && probe.state === 'incompatible',
      spawnError: child.spawnError,
      exited: child.exited,
      elapsedMs: performance.now() - child.startedAt,
      capMs,
    })
    if (step.action !== 'poll') return { step, probe, challenge }
  }
}

type FailureKind = Extract<StartWaitStep, { readonly action: 'fail' }>['kind']

/** Leaves nothing of the attempt behind, neither process nor credentials, and tells why. */
async function failed(
  child: ServerChild,
  why: FailureKind | 'untrusted',
): Promise<ServerStartResult> {
  const elapsedMs = performance.now() - child.startedAt
  const { port } = server
  diagnostic(LOG, 'ERROR', 'server_start_failed_on_port')
  if (child.exited) await Promise.race([child.silent, sleep(LAST_WORDS_MS)])
  noteSignalled(child.process)
  await endTree(child.process, FAILED_TERM_GRACE_MS, FAILED_KILL_GRACE_MS)
  if (why === 'untrusted') await endServersOnPort(port)
  const [holder] = await findPortHolders(port)
  noteChildGone(child.process)
  clearServerCredentials()

  const details = { port, portHolderPid: holder ?? null }
  if (why === 'untrusted') return startFailed(null, UNTRUSTED_SERVER_ERROR, details)
  const output = child.log.tail()
  const kind =
    why === 'exited' && output.includes(PENDING_CLEAR_FAILURE_LOG) ? 'credential-clear' : why
  const refusal = serverStartRefusal(output)
  const { exitCode, spawnError } = child
  const reason = startFailureMessage({ kind, exitCode, spawnError, elapsedMs, refusal })
  return startFailed(kind, reason, details)
}
