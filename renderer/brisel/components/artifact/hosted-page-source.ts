/**
 * Where a hosted page gets a page of the agent from: the server wants a person's token with each
 * request, which no frame may have.
 */
import { putFirstInHead } from '../../../../shared/web-page/first-in-head'
import { textOf } from '../../../../shared/json'
import { diagnostic } from '../../../../shared/diagnostics'
import { DRAFT_LINK_ORIGINS } from '../../../../shared/web-page/policy'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { apiRecord, refusalStatus, route, sending } from '../../api/core'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import { hasDraft, isHtmlArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { previewLoadErrorText } from '../../lib/artifacts/load-errors'
import { isDraftLinksEnabled, setDraftLinksEnabled } from '../../lib/feature-flags'
import { inlineDraftAssets } from '../../state/artifacts/inline-draft'
import { openViewerSession } from '../../state/artifacts/viewer-session'
import { fetchAuthResource } from '../../state/auth-files'

export interface HostedPageSource {
  readonly url: string
  /** The page itself, for a frame without an address. */
  readonly document?: string
  /** In milliseconds from now. */
  readonly lastsMs?: number
  /** It has an origin of its own, where it keeps what it needs. */
  readonly isApp?: boolean
}

const SCOPE = 'renderer.brisel.components.artifact.htmlPreviewSource'
const NO_LINK = 'The server returned no draft link.'

/** Other frames within the page show what lies on this machine, and shared documents. */
const FRAME_SOURCES =
  "'self' http://127.0.0.1:* http://localhost:* https://docs.google.com https://drive.google.com"
const FRAME_POLICY = `<meta http-equiv="Content-Security-Policy" content="frame-src ${FRAME_SOURCES}; child-src ${FRAME_SOURCES}">`

const LONGEST_LINK_MS = 30 * 60_000

/** @param expiresAt in seconds, as the server tells it */
export function linkLastsMs(expiresAt: unknown, now = Date.now()): number {
  const left = Number(expiresAt) * 1000 - now
  return left > 0 && left <= LONGEST_LINK_MS ? left : LONGEST_LINK_MS
}

/** A link that works for a while without any token. */
async function askDraftLink(
  artifact: ArtifactRecord,
): Promise<{ readonly url: string; readonly lastsMs: number }> {
  const id = artifactUuid(artifact)
  const path = route`/artifacts/drafts/${artifact.projectId || 'local'}/${id}/link`
  const answer = await apiRecord(path, sending('POST', {}))
  const url = textOf(answer['url'])
  const link = URL.canParse(url) ? new URL(url) : null
  const isKnown = link?.protocol === 'https:' && DRAFT_LINK_ORIGINS.includes(link.origin)
  if (!link || !isKnown || !link.pathname.startsWith('/_t/')) throw new Error(NO_LINK)
  return { url: link.href, lastsMs: linkLastsMs(answer['expiresAt']) }
}

/** The artifact may be what is missing. */
const hasNoLinks = (): Promise<boolean> =>
  host.checkConfigured().then(
    ({ draftLinks }) => draftLinks !== true,
    () => false,
  )

/** Some servers have no such links, or refuse them: then none is asked for again. */
async function noteRefusal(error: unknown): Promise<boolean> {
  const reason =
    messageOf(error) === NO_LINK
      ? 'draft_link_refused'
      : refusalStatus(error) === 404 && (await hasNoLinks()) && 'draft_links_off'
  if (!reason) return false
  diagnostic(SCOPE, 'WARNING', reason, error)
  setDraftLinksEnabled(false)
  return true
}

async function loadDraft(url: string): Promise<HostedPageSource> {
  const response = await fetchAuthResource(url)
  if (!/^text\/html/i.test(response.headers.get('Content-Type') ?? '')) return { url }
  const html = await inlineDraftAssets(await response.text(), url)
  return { url, document: putFirstInHead(html, FRAME_POLICY) }
}

/**
 * What lies beside a page that went into its frame without an address.
 * @param url of the page
 */
export async function pageBeside(url: string, address: string): Promise<HostedPageSource> {
  const [page, wanted] = [new URL(url), new URL(address)]
  // The person's token goes with it.
  if (!wanted.href.startsWith(new URL('.', page).href)) throw new Error(wanted.pathname)
  wanted.search = page.search
  wanted.hash = ''
  return loadDraft(wanted.href)
}

export interface PageVersion {
  /** With another one it is loaded again. */
  readonly version: string
  /** Whether people can say something about it in the page itself. */
  readonly hasComments?: boolean
}

export function pageAddress(url: string, { version, hasComments = false }: PageVersion): string {
  const address = new URL(url, host.getApiOrigin())
  address.searchParams.set('v', version)
  if (hasComments) address.searchParams.set('__vekkoComments', '1')
  return address.href
}

/** An app with a server of its own, as others see it. */
export async function publishedAppSource(
  { publishedUrl = '', accessMode }: ArtifactRecord,
  page: PageVersion,
): Promise<HostedPageSource> {
  const app = URL.canParse(publishedUrl) ? new URL(publishedUrl) : null
  const own = [location.origin, new URL(host.getApiOrigin(), location.href).origin]
  if (app?.protocol !== 'https:' || own.includes(app.origin)) {
    throw new Error(sharedTranslator('artifacts')('viewer.appNotPublishedYet'))
  }
  const url = pageAddress(app.href, { version: page.version })
  const isForSome = accessMode === 'restricted'
  return { url: isForSome ? await openViewerSession(url, host.getAccessToken) : url, isApp: true }
}

export async function hostedPageSource(
  artifact: ArtifactRecord,
  page: PageVersion,
): Promise<HostedPageSource> {
  try {
    if (isDraftLinksEnabled() && artifactUuid(artifact)) {
      try {
        const { url, lastsMs } = await askDraftLink(artifact)
        return { url: pageAddress(url, page), lastsMs }
      } catch (error) {
        if (!(await noteRefusal(error))) throw error
      }
    }
    return await loadDraft(pageAddress(artifact.draftUrl ?? '', page))
  } catch (cause) {
    const fallback = sharedTranslator('artifacts')('viewer.loadDraftFailed')
    throw new Error(previewLoadErrorText(cause, fallback), { cause })
  }
}

export const canOpenDraftTab = (artifact: ArtifactRecord): boolean =>
  host.isWeb && isDraftLinksEnabled() && isHtmlArtifact(artifact) && hasDraft(artifact)

/** The tab comes first: a browser holds back one that opens long after the press. */
export async function openDraftTab(artifact: ArtifactRecord): Promise<void> {
  const tab = window.open('', '_blank')
  if (!tab) throw new Error(sharedTranslator('artifacts')('viewer.popupBlocked'))
  tab.opener = null
  try {
    tab.location.href = (await askDraftLink(artifact)).url
  } catch (error) {
    tab.close()
    await noteRefusal(error)
    const fallback = sharedTranslator('artifacts')('viewer.openInBrowserFailed')
    throw new Error(previewLoadErrorText(error, fallback), { cause: error })
  }
}
