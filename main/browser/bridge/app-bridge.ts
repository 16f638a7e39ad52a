import { diagnostic } from '../../../shared/diagnostics'
import { startBridge, type Bridge } from './server'

let bridge: Bridge | null = null

/** Opens the app's own bridge, and tells which ports no page may reach. Without it there is no browser. */
export async function openAppBridge(): Promise<readonly number[]> {
  bridge = await startBridge().catch((error: unknown) => {
    diagnostic('main.app', 'WARNING', 'browser_host_did_not_start', error)
    return null
  })
  return bridge ? [bridge.port] : []
}

export const appBridge = (): Bridge | null => bridge
