/*
 * Turns an artifact into something a viewer can draw: a page, an image, text, a document or a
 * reason for failure. The hook calls one reader, which picks a source by kind, platform and
 * whether there is a local path, and stores the answer together with its path and the time at
 * which it goes stale. Errors thrown on the way end as a failed preview. A new path, a new version
 * or a raised renewal count starts another read; renewals come from showing a stale page again and
 * from the server's return after a failure.
 */
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { textOf } from '../../../../shared/json'
import type { PreviewType } from '../../../../shared/document-preview'
import { sharedTranslator } from '../../../lib/i18n'
import { onAnswer } from '../../../lib/on-answer'
import { host } from '../../../platform/host'
import {
  artifactServeUrl,
  mountArtifactPreview,
  previewArtifact,
  type MountedPreview,
} from '../../api/artifacts'
import { artifactFileName } from '../../lib/artifacts/artifact-files'
import {
  artifactExtension,
  isHtmlArtifact,
  isImageArtifact,
  isLiveApp,
  isTextFile,
  type ArtifactRecord,
} from '../../lib/artifacts/artifact-kinds'
import { csvPreview, csvTruncationNote } from '../../lib/artifacts/csv'
import { isOrgMode } from '../../lib/feature-flags'
import { previewLoadErrorText } from '../../lib/artifacts/load-errors'
import { openPageMemory, type PageMemory } from '../../state/artifacts/page-memory'
import { onServerBack } from '../../state/store/server'
import { canPreviewDocument, documentPreviewType } from '../document-preview/preview-type'
import { readDraftText } from './draft-text'
import {
  hostedPageSource,
  pageAddress,
  publishedAppSource,
  type PageVersion,
} from './hosted-page-source'

/** What an artifact looks like, as far as it is known by now. */
export type ArtifactPreview =
  | { readonly kind: 'loading' }
  | {
      readonly kind: 'page' | 'image'
      readonly url: string
      /** The page itself, where no frame may fetch it. */
      readonly document?: string
      /** What people have entered in the page. */
      readonly memory?: PageMemory | null
      /** After this its address leads nowhere. */
      readonly lastsMs?: number
      /** It has an origin of its own. */
      readonly isApp?: boolean
    }
  | {
      readonly kind: 'markdown' | 'plain'
      readonly text: string
      /** Says that there is more than is shown. */
      readonly note: string
    }
  | {
      readonly kind: 'document'
      readonly url: string
      readonly previewType: PreviewType
      readonly filename: string
    }
  | { readonly kind: 'failed'; readonly reason: string }

async function readText(path: string): Promise<ArtifactPreview> {
  const answer = await previewArtifact(path)
  // An empty string is content and passes; an answer without any string is refused.
  if (typeof answer['content'] !== 'string') {
    throw new Error(sharedTranslator('artifacts')('viewer.noContent'))
  }
  // A missing or unreadable count gives NaN, which like 0 becomes undefined: the total counts as
  // unknown.
  const totalRows = Number(answer['total_rows']) || undefined
  return textPreview(path, {
    text: textOf(answer['content']),
    isCut: answer['truncated'] === true,
    totalRows,
  })
}

interface ReadText {
  readonly text: string
  readonly isCut: boolean
  readonly totalRows?: number
}

/**
 * The name may be a whole path or, for a draft, just its extension, so the patterns test only how
 * it ends.
 */
function textPreview(name: string, { text, isCut, totalRows }: ReadText): ArtifactPreview {
  const t = sharedTranslator('artifacts')
  if (/\.csv$/i.test(name)) {
    const preview = csvPreview(text, { truncated: isCut, totalRows })
    if (!preview) return { kind: 'plain', text: '', note: '' }
    const note = preview.isTruncated ? csvTruncationNote(preview) : ''
    return { kind: 'markdown', text: preview.table, note }
  }
  const kind = /\.txt$/i.test(name) ? 'plain' : 'markdown'
  return { kind, text, note: isCut ? t('previewUtils.truncated') : '' }
}

/** A page with a backend of its own, which the server leads to. */
function proxiedPage(mounted: MountedPreview, page: PageVersion): ArtifactPreview {
  const t = sharedTranslator('artifacts')
  const { artifactDir, backendRunning, launchError, proxyUrl } = mounted
  const fail = (reason: string) => ({ kind: 'failed', reason }) as const
  if (!artifactDir) return fail(t('viewer.noArtifactDir'))
  if (!backendRunning) return fail(launchError || t('viewer.backendFailed'))
  // An empty or malformed address must stop here, since the URL constructor below would throw.
  if (!URL.canParse(proxyUrl)) return fail(t('viewer.proxyUnavailable'))
  const address = new URL(proxyUrl)
  // A window on this machine has a name of its own, at which nothing else answers.
  if (host.isWeb) {
    address.protocol = location.protocol
    address.hostname = location.hostname
  }
  // There it would have what the app has.
  const own = [location.origin, new URL(host.getApiOrigin(), location.href).origin]
  if (own.includes(address.origin)) return fail(t('viewer.proxyUnavailable'))
  return { kind: 'page', url: pageAddress(address.href, page), isApp: true }
}

/** Pictures are fetched with the person's token, which no other server than the API's may get. */
function pictureAddress({ draftUrl = '', serveUrl }: ArtifactRecord): string {
  const api = new URL(host.getApiOrigin(), location.href)
  // A relative address resolves against the API and so counts as served here, while one with a
  // foreign origin gives way to serveUrl.
  const isServedHere = new URL(draftUrl, api).origin === api.origin
  return isServedHere ? draftUrl : artifactServeUrl({ serveUrl }) || draftUrl
}

/**
 * The order of the cases matters: documents come first, then pages on the web, then drafts without
 * a path, and last whatever has a path.
 */
async function readPreview(artifact: ArtifactRecord, page: PageVersion): Promise<ArtifactPreview> {
  const { path = '', draftUrl = '' } = artifact
  const t = sharedTranslator('artifacts')
  const previewType = documentPreviewType(artifact)
  if (previewType && canPreviewDocument(artifact)) {
    const url = pageAddress(draftUrl, page)
    return { kind: 'document', url, previewType, filename: artifactFileName(artifact) }
  }
  if (host.isWeb && draftUrl && isHtmlArtifact(artifact) && !isLiveApp(artifact)) {
    // Both are awaited together, so the page is not handed out before its memory is there, and a
    // rejection of either fails the preview.
    const [source, memory] = await Promise.all([
      hostedPageSource(artifact, page),
      openPageMemory(artifact),
    ])
    return { kind: 'page', ...source, memory }
  }
  if (host.isWeb && isOrgMode() && isLiveApp(artifact)) {
    return { kind: 'page', ...(await publishedAppSource(artifact, page)) }
  }
  if (!path && draftUrl && !isLiveApp(artifact)) {
    if (isImageArtifact(artifact)) {
      return { kind: 'image', url: pageAddress(pictureAddress(artifact), page) }
    }
    if (isTextFile(artifact)) {
      const read = await readDraftText(pageAddress(draftUrl, page))
      return textPreview(artifactExtension(artifact), read)
    }
  }
  // Live apps without a path end here too, as do drafts that are neither picture nor text.
  if (!path) return { kind: 'failed', reason: t('viewer.noLocalPath') }
  if (isTextFile({ path })) return readText(path)
  // From here on the path alone decides the kind, not the other fields of the record.
  const isImage = isImageArtifact({ path })
  // Nothing is entered in a picture, so it gets no memory; Promise.all passes the plain null
  // through.
  const [mounted, memory] = await Promise.all([
    mountArtifactPreview(path),
    isImage ? null : openPageMemory(artifact),
  ])
  if (mounted.kind === 'proxy') return proxiedPage(mounted, page)
  const { url, launchError } = mounted
  if (!url) return { kind: 'failed', reason: launchError || t('viewer.noMountUrl') }
  return { kind: isImage ? 'image' : 'page', url: pageAddress(url, page), memory }
}

const LOADING: ArtifactPreview = { kind: 'loading' }

/** When its address leads nowhere any more. */
const staleAt = (preview: ArtifactPreview): number =>
  Date.now() + (preview.kind === 'page' ? (preview.lastsMs ?? Infinity) : Infinity)

/** The clock is read with each drawing. */
const noNews = () => () => {}

/** @param isShown once it is shown again, what has become stale meanwhile is asked for anew */
export function useArtifactPreview(
  artifact: ArtifactRecord,
  page: PageVersion,
  isShown = true,
): ArtifactPreview {
  const { path } = artifact
  const { version } = page
  const [read, setRead] = useState({ path, preview: LOADING, staleAt: Infinity })
  const [renewals, setRenewals] = useState(0)
  // Reads the latest artifact and page without making them dependencies, so a new object with the
  // same path and version causes no new request.
  const readNow = useEffectEvent(() => readPreview(artifact, page))
  // A link that lasts 60,000 ms is stale that long after its answer was stored. Without lastsMs
  // the limit is Infinity, which the clock never reaches.
  const isStale = useSyncExternalStore(noNews, () => Date.now() >= read.staleAt)
  const [wasShown, setWasShown] = useState(isShown)
  // State is set while drawing, not in an effect, so the stale page is not painted first.
  // Recording isShown at once keeps this from looping.
  if (wasShown !== isShown) {
    setWasShown(isShown)
    // Who works in it is left in peace: what it needed is there.
    if (isShown && isStale) {
      setRead({ path, preview: LOADING, staleAt: Infinity })
      // Path and version are unchanged here, so only the count makes the effect run again.
      setRenewals(renewals + 1)
    }
  }
  useEffect(() => {
    const show = (preview: ArtifactPreview) => setRead({ path, preview, staleAt: staleAt(preview) })
    return onAnswer(readNow(), show, (error) => {
      const reason = previewLoadErrorText(error, sharedTranslator('artifacts')('viewer.loadFailed'))
      show({ kind: 'failed', reason })
    })
  }, [path, version, renewals])
  const hasFailed = read.preview.kind === 'failed'
  // Listens only while the preview is a failure. The renewal does not reset it to loading, so the
  // reason stays visible until the next answer.
  useEffect(
    () => (hasFailed ? onServerBack(() => setRenewals((count) => count + 1)) : undefined),
    [hasFailed],
  )
  // After a change of path the stored preview still belongs to the former artifact and is held
  // back. A new version of the same path keeps the old preview on screen until the new one
  // arrives.
  return read.path === path ? read.preview : LOADING
}
