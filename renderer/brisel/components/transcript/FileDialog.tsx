/*
 * Fetches a file and shows it in a dialog as a picture, as text, or as a button to download it.
 * The content starts as loading, then the type of the blob picks the kind, and an error in
 * fetching or reading ends as failed. A picture sits behind an object URL, which has to be given
 * back when another file takes its place or the dialog goes.
 */
import { useEffect, useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, IconButton, Modal, ModalBody, ModalHeader, Spinner } from '../../../ui'
import { fetchAuthBlob, fileNameFromPath, openAuthenticatedFile } from '../../state/auth-files'
import './file-dialog.css'

/** A file of the project or of the task, as the person looks it up from an answer. */
export interface ShownFile {
  readonly url: string
  readonly title: string
  readonly note?: string
}

const LONGEST_TEXT = 200_000

type Content =
  | { readonly kind: 'image'; readonly src: string }
  | { readonly kind: 'text'; readonly text: string }
  | { readonly kind: 'other' | 'failed' | 'loading' }

async function read(blob: Blob): Promise<Content> {
  if (blob.type.startsWith('image/')) return { kind: 'image', src: URL.createObjectURL(blob) }
  // Only the start is tested, so application/json;charset=utf-8 counts as text, and so does a blob
  // with no type at all, through the lone $. A PDF matches nothing and ends as other.
  const isText = /^(?:text\/|application\/(?:json|xml|yaml)|$)/.test(blob.type)
  return isText
    ? { kind: 'text', text: (await blob.text()).slice(0, LONGEST_TEXT) }
    : { kind: 'other' }
}

function useContent(url: string): Content {
  const [content, setContent] = useState<Content>({ kind: 'loading' })
  useEffect(() => {
    const stop = new AbortController()
    // Kept beside the state because the cleanup would see only the content of the render it was
    // made in, not a URL that came later.
    let shown: Content = { kind: 'loading' }
    const show = (next: Content) => {
      shown = next
      // A blob that came before the abort may still be read after it. Its URL is then made when
      // the cleanup has already run, so it is released here.
      if (stop.signal.aborted) release()
      else setContent(next)
    }
    const release = () => {
      if (shown.kind === 'image') URL.revokeObjectURL(shown.src)
    }
    fetchAuthBlob(url, stop.signal)
      .then(read)
      .then(show, () => show({ kind: 'failed' }))
    return () => {
      stop.abort()
      release()
    }
  }, [url])
  return content
}

export interface FileDialogProps {
  readonly file: ShownFile
  readonly onClose: () => void
}

/** Shows a file that an answer speaks of. */
export function FileDialog({ file, onClose }: FileDialogProps) {
  const t = useTexts('chat')
  const { url, title, note } = file
  const content = useContent(url)
  // Goes by the address, not by what is shown: the cut at 200,000 characters does not carry over
  // to the saved file.
  const save = () =>
    void openAuthenticatedFile(url, { filename: fileNameFromPath(title) }).catch(() => undefined)
  return (
    <Modal open onClose={onClose} size="lg">
      <ModalHeader
        title={title}
        subtitle={note}
        right={
          (content.kind === 'image' || content.kind === 'text') && (
            <IconButton
              of="download"
              size="sm"
              label={t('chatView.artifactCard.download')}
              onClick={save}
            />
          )
        }
        onClose={onClose}
      />
      <ModalBody>
        {content.kind === 'loading' && <Spinner />}
        {content.kind === 'image' && <img className="file-picture" src={content.src} alt={title} />}
        {content.kind === 'text' && <pre className="file-text">{content.text}</pre>}
        {content.kind === 'other' && (
          <Button onClick={save}>{t('chatView.artifactCard.download')}</Button>
        )}
        {content.kind === 'failed' && (
          <Callout variant="danger">{t('generatedImage.notShown', { name: title })}</Callout>
        )}
      </ModalBody>
    </Modal>
  )
}
