import { APP_ORIGIN, SERVER_ALIAS } from '../../../../shared/app-origin'
import { host } from '../../../platform/host'
import { safeWebLink } from '../links/web-links'

/** This computer, whichever of its names a program has printed. */
const OWN_HOST =
  /^(?:(?:.+\.)?localhost|127(?:\.\d+){3}|0\.0\.0\.0|\[::1?\]|\[::ffff:7f[\da-f:]+\])$/

const OURS = new Set([new URL(APP_ORIGIN).hostname, SERVER_ALIAS])

/**
 * Where the page of a project can be looked at. Undefined for everything of the App's own: a frame must
 * lead neither to the local server nor to the page around it.
 */
export function previewAddress(url: string | null): string | undefined {
  const address = safeWebLink(url)
  if (address === undefined) return undefined
  const [page, api] = [new URL(address), new URL(host.getApiOrigin())]
  // A name may end in a dot, and means the same.
  const name = page.hostname.replace(/\.$/, '')
  const isServer =
    portOf(page) === portOf(api) &&
    (name === api.hostname || (OWN_HOST.test(name) && OWN_HOST.test(api.hostname)))
  return isServer || OURS.has(name) ? undefined : address
}

const portOf = ({ port, protocol }: URL): string => port || (protocol === 'https:' ? '443' : '80')
