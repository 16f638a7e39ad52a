/*
 * Loads a file and the renderer for its type, then shows both in a frame. The bytes, the renderer
 * and the font are fetched together, and the result goes to DocumentPreviewFrame, which reports
 * back a summary or a failure. A failure of the preview ends in a note that offers the whole file,
 * while a file that did not come is left to the caller. A spinner fills the time until the first
 * summary.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { PreviewType, RenderSummary } from '../../../../shared/document-preview'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Spinner } from '../../../ui'
import { FailureBoundary } from '../shell/FailureBoundary'
import { DocumentPreviewFrame } from './DocumentPreviewFrame'
import { loadFrameFont } from './frame-look'
import { PREVIEW_HOST_LIMITS, PreviewError, type PreviewFailure } from './preview-error'
import { PreviewFailureNote, TruncationNote, type WholeFile } from './PreviewNotes'
import { readBodyCapped } from './read-body'
import {
  DOCUMENT_PREVIEW_RENDERERS,
  fitRenderer,
  loadPreviewRenderer,
  type RendererBundle,
} from './renderers'
import './document-preview.css'

export interface DocumentPreviewSource {
  /** Of the file's bytes, with the version that is to be shown. */
  readonly url: string
  readonly previewType: PreviewType
  readonly filename: string
}

export interface DocumentPreviewProps extends Omit<WholeFile, 'downloads'> {
  readonly source: DocumentPreviewSource
  readonly fetchFile: (url: string, signal: AbortSignal) => Promise<Response>
  /** The file did not come: the caller says so in its own words. */
  readonly onLoadError: (error: unknown) => void
  /** How the whole file is offered. A hosted page saves it, a desktop opens it. */
  readonly fileAction?: 'download' | 'open'
}

/** Shows an office or PDF file as it is. */
export function DocumentPreview(props: DocumentPreviewProps) {
  const { source, fileAction, download, openInDefaultApp } = props
  const wholeFile: WholeFile = {
    downloads: (fileAction ?? (host.isWeb ? 'download' : 'open')) === 'download',
    download,
    openInDefaultApp,
  }
  // A new type or address gives a new key, which mounts LoadedPreview afresh. Its loading effect
  // has no dependencies and would otherwise keep showing the earlier file.
  const key = `${source.previewType} ${source.url}`
  return (
    <div className="document-preview">
      <FailureBoundary
        of={key}
        fallback={() => <PreviewFailureNote failure={{ code: 'internal' }} {...wholeFile} />}
      >
        <LoadedPreview key={key} {...props} wholeFile={wholeFile} />
      </FailureBoundary>
    </div>
  )
}

interface Loaded {
  readonly bytes: ArrayBuffer
  readonly bundle: RendererBundle
  readonly font: ArrayBuffer | null
}

async function load(
  { source, fetchFile }: DocumentPreviewProps,
  signal: AbortSignal,
): Promise<Loaded> {
  // The size cap sits here, before the bytes reach a renderer.
  const readFile = async () =>
    readBodyCapped(await fetchFile(source.url, signal), PREVIEW_HOST_LIMITS.maxBytes, signal)
  // Turns a renderer's loading error into a PreviewError, as onLoadFailed takes other errors for a
  // missing file. A null result passes through and becomes 'unsupported' below.
  const orFail = async (loading: Promise<RendererBundle | null>) => {
    try {
      return await loading
    } catch (cause) {
      const message = "The preview's renderer bundle did not load."
      throw new PreviewError('internal', message, { cause })
    }
  }
  const { previewType } = source
  const [bytes, usual, font] = await Promise.all([
    readFile(),
    orFail(loadPreviewRenderer(DOCUMENT_PREVIEW_RENDERERS, previewType)),
    loadFrameFont(),
  ])
  // Needs the bytes as well as the usual renderer, so it has to wait for both.
  const bundle = await orFail(fitRenderer(usual, previewType, bytes))
  if (!bundle) throw new PreviewError('unsupported')
  return { bytes, bundle, font }
}

function LoadedPreview(props: DocumentPreviewProps & { readonly wholeFile: WholeFile }) {
  const { source, wholeFile } = props
  const t = useTexts('artifacts')
  const [loaded, setLoaded] = useState<Loaded | null>(null)
  const [summary, setSummary] = useState<RenderSummary | null>(null)
  const [failure, setFailure] = useState<PreviewFailure | null>(null)
  const [isMissing, setIsMissing] = useState(false)
  // Two ways out: a PreviewError is shown here as a note, while anything else clears the spinner
  // and goes to onLoadError.
  const onLoadFailed = useEffectEvent((error: unknown) => {
    if (error instanceof PreviewError) return setFailure(error)
    setIsMissing(true)
    props.onLoadError(error)
  })
  const start = useEffectEvent((signal: AbortSignal) => load(props, signal))
  useEffect(() => {
    const leaving = new AbortController()
    const { signal } = leaving
    // Leaving aborts the signal, and both outcomes are then dropped, so an abort is not reported
    // as a failed load.
    start(signal).then(
      (file) => !signal.aborted && setLoaded(file),
      (error: unknown) => !signal.aborted && onLoadFailed(error),
    )
    return () => leaving.abort()
  }, [])

  // Takes the place of the frame too, so an error after a first rendering replaces what was shown.
  if (failure) return <PreviewFailureNote failure={failure} {...wholeFile} />
  return (
    <>
      {summary?.truncated && <TruncationNote summary={summary} {...wholeFile} />}
      {loaded && (
        <DocumentPreviewFrame
          {...loaded}
          previewType={source.previewType}
          title={t('documentPreview.frameTitle', { filename: source.filename })}
          onRendered={setSummary}
          onError={setFailure}
        />
      )}
      {!summary && !isMissing && (
        <div className="document-preview-loading" aria-live="polite">
          <Spinner /> {t('documentPreview.loading')}
        </div>
      )}
    </>
  )
}
