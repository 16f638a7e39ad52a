/*
 * Shows the loaded content of a file by its kind, from plain text to a sandboxed page, and offers
 * ways to open or download the whole file. A preview that fails does not handle this itself: it
 * reports replacement content through onFail, and the owner's next render then takes another
 * branch. FileActions stands apart from the view, so that a footer can place it.
 */
import { useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Button, Callout, EmptyState, Icon, Spinner } from '../../../ui'
import { revealLabel } from '../../lib/reveal-label'
import { openFile, saveFile, showInFolder } from '../../state/actions/files'
import {
  FileLoadError,
  downloadAuthResource,
  fetchAuthResource,
  fileNameFromPath,
  useAuthenticatedObjectUrl,
} from '../../state/auth-files'
import { DocumentPreview } from '../document-preview/DocumentPreview'
import { MarkdownContent } from '../markdown/MarkdownContent'
import type { ContextFile } from './context-file'
import { isMarkdown, type FileContent } from './load-content'
import './context-file.css'

interface FileViewProps {
  readonly file: ContextFile
  /** Null while it is read. */
  readonly content: FileContent | null
  /**
   * Receives the content to show instead, not an error.
   */
  readonly onFail: (content: FileContent) => void
}

export function FileView({ file, content, onFail }: FileViewProps) {
  const t = useTexts('projects')
  // Content that is still null has no kind, so it lands in the undefined case and shows the
  // spinner.
  switch (content?.kind) {
    case undefined:
      return <Spinner />
    case 'failed':
      return <Callout variant="danger">{content.message}</Callout>
    case 'text':
      return <TextView file={file} text={content.text} />
    case 'image':
      // A picture that the browser can't draw turns into 'binary', which shows the notice in place
      // of a broken image.
      return (
        <Picture
          picture={content.picture}
          title={file.title}
          onFail={() => onFail({ kind: 'binary' })}
        />
      )
    case 'page':
      // Scripts may run, but without allow-same-origin the page gets an origin of its own and
      // can't reach the app's document or storage.
      return (
        <iframe
          className="context-file-page"
          src={content.url}
          title={file.title || t('contextFileModal.preview')}
          sandbox="allow-scripts allow-popups allow-forms allow-modals"
        />
      )
    case 'document':
      return <Document file={file} content={content} onFail={onFail} />
    case 'binary':
      // The text depends on isSaved: either the file has been downloaded already, or the person is
      // pointed to the actions.
      return (
        <EmptyState
          icon={<Icon of="doc" size={20} />}
          title={file.title}
          description={
            content.isSaved
              ? t('messages.artifactActions.noPreviewDownloaded')
              : `${t('contextFileModal.binary.cantDisplay')} ${t('contextFileModal.binary.useActions')}`
          }
        />
      )
  }
}

/**
 * A text of nothing but spaces or line breaks counts as empty and shows the file's own hint.
 */
function TextView({ file, text }: { readonly file: ContextFile; readonly text: string }) {
  if (text.trim() === '') return <p className="context-file-empty">{file.emptyText}</p>
  return isMarkdown(file) ? (
    // Rules that people write one per line stay one per line. Other files break where they please.
    <MarkdownContent text={text} softBreaks={file.resource !== undefined} />
  ) : (
    <pre>{text}</pre>
  )
}

interface PictureProps {
  readonly picture: Blob
  readonly title: string
  readonly onFail: () => void
}

/**
 * Renders no image until there is an address for the blob; an img without one would be of no use.
 */
function Picture({ picture, title, onFail }: PictureProps) {
  const { src } = useAuthenticatedObjectUrl({ file: picture })
  return src && <img src={src} alt={title} onError={onFail} />
}

/**
 * Narrows content to the one kind that carries the url and type the preview needs.
 */
interface DocumentProps extends FileViewProps {
  readonly content: Extract<FileContent, { readonly kind: 'document' }>
}

function Document({ file, content, onFail }: DocumentProps) {
  const t = useTexts('projects')
  const { url, type } = content
  const name = fileNameFromPath(file.name, t('contextFileModal.file'))
  // A local path leads to opening the file only on desktop; elsewhere the same file is downloaded.
  // A download that throws is answered with false.
  return (
    <DocumentPreview
      source={{ url, previewType: type, filename: name }}
      fetchFile={(address, signal) => fetchAuthResource(address, { signal })}
      fileAction={file.localPath && host.isDesktop ? 'open' : 'download'}
      download={() => downloadAuthResource(url, name).catch(() => false)}
      openInDefaultApp={() => void openFile(file.localPath ?? '')}
      onLoadError={(error) => {
        // A 404 means that the file is gone and gets the file's own wording; other errors get the
        // general one.
        const isGone = error instanceof FileLoadError && error.status === 404
        const message = isGone ? file.goneText : t('contextFileModal.couldNotLoadPreview')
        onFail({ kind: 'failed', message })
      }}
    />
  )
}

/** Ways to the whole file outside the app. */
export function FileActions({ file }: { readonly file: ContextFile }) {
  const t = useTexts('projects')
  const { url, localPath, name } = file
  // On desktop, a file with a local path is revealed or opened in place, even if it has a url as
  // well.
  if (localPath && host.isDesktop) {
    return (
      <>
        <Button title={revealLabel()} onClick={() => void showInFolder(localPath)}>
          {t('contextFileModal.reveal')}
        </Button>
        <Button
          title={t('contextFileModal.openInDefaultApp')}
          onClick={() => void openFile(localPath)}
        >
          {t('contextFileModal.open')}
        </Button>
      </>
    )
  }
  // A local path outside desktop falls through to here, so such a file still needs a url to be
  // downloaded. The mobile shell gets no button.
  if (!url || host.isMobileShell) return null
  return (
    <Button onClick={() => void saveFile(url, fileNameFromPath(name))}>
      {t('contextFileModal.download')}
    </Button>
  )
}
