/*
 * Draws the two notes that go with a preview: why a file is not shown, and that just a part of it
 * is. Both offer the whole file, by saving it or by opening it in the desktop's program, and each
 * keeps track of its own save through useDownload.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { RenderSummary } from '../../../../shared/document-preview'
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Button, EmptyState, PixelSprite } from '../../../ui'
import type { PreviewFailure } from './preview-error'
import { mobileDownloadMessage } from '../../state/auth-files'
import { previewFailureText, truncationNote } from './preview-texts'
import './document-preview.css'

/** How a person gets the whole file. */
export interface WholeFile {
  /** Whether it is saved; else the desktop's own program opens it. */
  readonly downloads: boolean
  /** Answers whether it was saved. */
  readonly download: () => Promise<boolean>
  readonly openInDefaultApp: () => void
}

type Download = 'none' | 'pending' | 'saved' | 'failed'

function useDownload(download: WholeFile['download']) {
  const [state, setState] = useState<Download>('none')
  const start = async () => {
    setState('pending')
    // A rejected download counts like one that answers false, so the state leaves 'pending' either
    // way.
    const isSaved = await download().catch(() => false)
    setState(isSaved ? 'saved' : 'failed')
  }
  // Callers get a plain function: the outcome is read from the state, not from a promise.
  return [state, () => void start()] as const
}

/** Why a file is not shown, with the way to it. A hosted page saves it at once. */
export function PreviewFailureNote(props: WholeFile & { readonly failure: PreviewFailure }) {
  const { failure, downloads, download, openInDefaultApp } = props
  const t = useTexts('artifacts')
  const [saved, save] = useDownload(download)
  // Saving at once needs all three: the file is to be saved, the host is the web, and it is no
  // mobile shell.
  const isAutomatic = downloads && host.isWeb && !host.isMobileShell
  const saveAtOnce = useEffectEvent(() => {
    if (isAutomatic) save()
  })
  // Runs when the note appears and not on later drawings, which would save the file again.
  useEffect(() => saveAtOnce(), [])
  const title =
    downloads && saved === 'saved' ? 'documentPreview.failedDownloaded' : 'documentPreview.failed'
  // While a save runs by itself the button stays away, and it comes back for a second try if that
  // failed. Where files are opened instead, it is there from the start.
  const isOffered = !downloads || !isAutomatic || saved === 'failed'
  return (
    <output className="document-preview-note">
      <EmptyState
        icon={<PixelSprite name="wrench" size={36} />}
        title={<p className="document-preview-note-title">{t(title)}</p>}
        description={<p className="document-preview-note-reason">{previewFailureText(failure)}</p>}
      >
        {host.isMobileShell && <p>{mobileDownloadMessage()}</p>}
        {!host.isMobileShell && isOffered && (
          <Button onClick={downloads ? save : openInDefaultApp}>
            {t(downloads ? 'documentPreview.download' : 'documentPreview.open')}
          </Button>
        )}
      </EmptyState>
    </output>
  )
}

/** Says that the file has more than is shown. */
export function TruncationNote(props: WholeFile & { readonly summary: RenderSummary }) {
  const { summary, downloads, download, openInDefaultApp } = props
  const t = useTexts('artifacts')
  // Nothing is saved here without a click, so 'failed' means that a person asked for the save.
  const [saved, save] = useDownload(download)
  return (
    <div className="document-preview-truncated" role="note">
      <span>{truncationNote(summary.type, summary.units, downloads)}</span>
      {downloads && saved === 'failed' && (
        <span className="document-preview-truncated-error" role="alert">
          {t('documentPreview.downloadFailed')}
        </span>
      )}
      {!host.isMobileShell && (
        <Button size="sm" onClick={downloads ? save : openInDefaultApp}>
          {t(downloads ? 'documentPreview.download' : 'documentPreview.open')}
        </Button>
      )}
    </div>
  )
}
