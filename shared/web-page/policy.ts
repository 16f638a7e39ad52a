/**
 * The page's security policy stands in one tag of its template, and the desktop takes it as it is.
 * A hosted page may reach a little more: these steps of its build widen that tag, and fail on a
 * template that they do not understand.
 */
import { BUILD_HOSTED_DOMAIN } from '../build-channel.gen'
import { LOCAL_APPS_DOMAIN, PUBLISHED_APPS_ORIGIN } from './app-origins'

/** @param environment the one that a build is for; without it the page serves both that are open */
const imageOriginsOf =
  (service: string) =>
  (environment = ''): readonly string[] => {
    const production = `https://${service}.${BUILD_HOSTED_DOMAIN}`
    const staging = `https://${service}.staging.${BUILD_HOSTED_DOMAIN}`
    // Each change under review has a host of its own.
    const development = `https://*.dev.${BUILD_HOSTED_DOMAIN}`
    const origins = new Map(Object.entries({ production, staging, development }))
    const origin = origins.get(environment.trim().toLowerCase())
    return origin ? [origin] : [production, staging]
  }

/** Where the pictures of shared work come from. */
export const galleryImageOrigins = imageOriginsOf('console')
/** Where the logos and icons of organisations come from. */
export const orgBrandImageOrigins = imageOriginsOf('auth')

export const GALLERY_CONSOLE_ORIGINS = galleryImageOrigins()

/** One build serves every environment, so it knows the drafts of all. */
export const DRAFT_LINK_ORIGINS: readonly string[] = [
  `https://drafts.${BUILD_HOSTED_DOMAIN}`,
  `https://drafts.staging.${BUILD_HOSTED_DOMAIN}`,
  `https://drafts.dev.${BUILD_HOSTED_DOMAIN}`,
]

// --- The tag ----------------------------------------------------------------------------------

const MARK = /http-equiv="Content-Security-Policy"/gi
const TAG = /(<meta\s+http-equiv="Content-Security-Policy"\s+content=")([^"]*)(?=")/i

const WHOLE_TAG = /<meta\s+http-equiv="Content-Security-Policy"[^>]*>/i

const nameOf = (part: string): string => part.trim().split(/\s+/)[0]?.toLowerCase() ?? ''

function policyOf(page: string, purpose: string): string {
  const policy = TAG.exec(page)?.[2]
  if (policy === undefined || page.match(MARK)?.length !== 1) {
    throw new Error(
      `The web page needs exactly one Content-Security-Policy meta tag to take the ${purpose}.`,
    )
  }
  return policy
}

/** Adds what the directive does not list yet. Everything else in the page stays as it is. */
function widen(
  page: string,
  directive: string,
  origins: readonly string[],
  purpose: string,
): string {
  const parts = policyOf(page, purpose).split(';')
  const found = parts.filter((part) => nameOf(part) === directive)
  const [target] = found
  if (target === undefined || found.length > 1) {
    throw new Error(
      `The web page's Content-Security-Policy needs exactly one ${directive} directive to take the ${purpose}.`,
    )
  }
  const listed = target.trim().split(/\s+/)
  const added = [...new Set(origins)].filter((origin) => !listed.includes(origin))
  if (added.length === 0) return page
  const text = target.trimEnd()
  const widened = `${text} ${added.join(' ')}${target.slice(text.length)}`
  const policy = parts.map((part) => (part === target ? widened : part)).join(';')
  return page.replace(TAG, (_tag, start: string) => start + policy)
}

// --- What a hosted page needs ------------------------------------------------------------------

export const withImageSources = (page: string, origins: readonly string[], purpose: string) =>
  widen(page, 'img-src', origins, purpose)

export const withGalleryImageSources = (page: string, origins = GALLERY_CONSOLE_ORIGINS) =>
  withImageSources(page, origins, 'gallery image hosts')

/** The list of examples comes from the console that the build belongs to, and their pictures with it. */
export function withGallerySources(page: string, consoleOrigin: string): string {
  const purpose = 'gallery'
  return withImageSources(
    widen(page, 'connect-src', [consoleOrigin], purpose),
    [consoleOrigin],
    purpose,
  )
}

export const withOrgBrandImageSources = (page: string, origins = orgBrandImageOrigins()) =>
  withImageSources(page, origins, 'brand image hosts')

export function withDraftLinkFrameSources(page: string): string {
  const purpose = 'draft hosts'
  const policy = policyOf(page, purpose)
  const listed = DRAFT_LINK_ORIGINS.find((origin) => policy.includes(origin))
  if (listed) throw new Error(`The web page's Content-Security-Policy already lists ${listed}.`)
  const framed = widen(page, 'frame-src', DRAFT_LINK_ORIGINS, purpose)
  return widen(framed, 'child-src', DRAFT_LINK_ORIGINS, purpose)
}

/** Apps are shown where they run. */
export function withAppFrameSources(page: string): string {
  const purpose = 'apps'
  const origins = [PUBLISHED_APPS_ORIGIN, `http://*.${LOCAL_APPS_DOMAIN}:*`]
  const reached = widen(page, 'connect-src', [PUBLISHED_APPS_ORIGIN], purpose)
  return widen(widen(reached, 'frame-src', origins, purpose), 'child-src', origins, purpose)
}

/** The widget for files of a drive comes from Google, and draws itself in a frame of its own. */
export function withDrivePickerSources(page: string): string {
  const purpose = 'drive picker'
  const loaded = widen(page, 'script-src', ['https://apis.google.com'], purpose)
  const framed = widen(loaded, 'frame-src', ['https://docs.google.com'], purpose)
  return widen(framed, 'child-src', ['https://docs.google.com'], purpose)
}

/**
 * Signing in, and the list of organisations, talk to the identity server. Browser views are frames
 * of the page's own server.
 */
export function withSignInSources(page: string, identityServer: string): string {
  const connected = widen(page, 'connect-src', [identityServer], 'identity server')
  const framed = widen(connected, 'frame-src', ["'self'"], "page's own frames")
  return widen(framed, 'child-src', ["'self'"], "page's own frames")
}

/**
 * Somebody's own server shows apps with a backend at other ports of the page's host. Only the page itself
 * knows that name, so it completes the list of frames before anything else runs. Where two policies are in
 * force, a frame has to fit both.
 */
export function withOwnHostFrames(page: string): string {
  const policy = policyOf(page, "page's own host")
  const parts = policy.split(';').map((part) => part.trim())
  const isOfFrames = (part: string) => ['frame-src', 'child-src'].includes(nameOf(part))
  const open = parts.map((part) => (isOfFrames(part) ? `${nameOf(part)} http: https:` : part))
  const script = `<script>(() => {
      const own = location.protocol + '//' + location.hostname + ':*'
      const policy = document.createElement('meta')
      policy.httpEquiv = 'Content-Security-Policy'
      policy.content = ${JSON.stringify(parts.filter(isOfFrames))}.map((list) => list + ' ' + own).join('; ')
      document.head.append(policy)
    })()</script>`
  return page
    .replace(TAG, (_tag, start: string) => start + open.join('; '))
    .replace(WHOLE_TAG, (tag) => `${tag}\n    ${script}`)
}
