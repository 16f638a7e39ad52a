import { createHash } from 'node:crypto'
import { homedir, userInfo } from 'node:os'
import { diagnostic } from '../../shared/diagnostics'
import { isPackaged } from '../../shell/application'
import { buildKind } from '../home/brisel-home'
import { findFreePort } from './launch/port-holders'
import { probeHealthOnce } from './server-health'
import { isOwnerTokenOurs } from './launch/owner'
import { DEFAULT_PORT, server, settlePort, moveToPort } from './server-state'

/** How many ports the people of one machine share. */
const PORT_SPAN = 2000
const LOG = 'main.server-process'

/** One look at a server that should already be up. */
export const ADOPTION_PROBE_MS = 700

function personKey(): string {
  try {
    const { uid } = userInfo()
    if (uid >= 0) return `uid:${uid}`
  } catch {
    // A person without an entry in the system's list.
  }
  return `home:${homedir()}`
}

/** A port of the person's own, so that two people's apps on one machine keep apart. */
export function preferredServerPort(key = personKey(), kind = buildKind()): number {
  const text = kind === 'prod' ? key : `${key}|kind:${kind}`
  const digest = createHash('sha256').update(text).digest()
  return DEFAULT_PORT + (digest.readUInt16BE(0) % PORT_SPAN)
}

function portFromEnvironment(): number {
  const port = Number(process.env['BRISEL_SERVER_PORT'] || process.env['VEKKO_SERVER_PORT'])
  return Number.isInteger(port) && port > 0 && port < 65_536 ? port : 0
}

/** Leaves the port to the program that has it. False when no other can be had. */
export async function moveToFreePort(): Promise<boolean> {
  const free = server.portPinned ? 0 : await findFreePort()
  if (free === 0) return false
  moveToPort(free)
  diagnostic(LOG, 'INFO', 'server_port_held_by_a_foreign_server_using_instead')
  return true
}

async function choosePort(): Promise<void> {
  const named = portFromEnvironment()
  if (named !== 0) return moveToPort(named, true)
  moveToPort(isPackaged ? preferredServerPort() : DEFAULT_PORT, false)
  const { owner } = await probeHealthOnce(server.port, ADOPTION_PROBE_MS)
  if (owner !== null && !isOwnerTokenOurs(owner)) await moveToFreePort()
}

/** Settles the port before the window is made. It holds until the next stop. */
export async function resolveServerPort(): Promise<number> {
  if (server.portResolved || server.started) return server.port
  try {
    await choosePort()
  } catch (error) {
    const event = 'server_resolveserverport_failed_falling_back_to_preferred_port'
    diagnostic(LOG, 'WARNING', event, error)
  }
  settlePort()
  return server.port
}
