/*
 * Compares two versions of a document or picture by showing each as it looks. `isShownAsFile`
 * decides from the path whether a revision belongs here; `ComparedFiles` then gives each side its
 * own `FileVersion`, which picks the document preview or the picture. Both sides load and fail
 * independently, so one can show a message while the other is visible.
 */
import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { host } from '../../../../platform/host'
import { Spinner } from '../../../../ui'
import type { Revision } from '../../../api/artifact-workspace'
import { DocumentPreview } from '../../../components/document-preview/DocumentPreview'
import { documentPreviewType } from '../../../components/document-preview/preview-type'
import { artifactFileName } from '../../../lib/artifacts/artifact-files'
import { isImageArtifact } from '../../../lib/artifacts/artifact-kinds'
import { openServerFile } from '../../../state/actions/files'
import {
  downloadAuthResource,
  fetchAuthResource,
  useAuthenticatedObjectUrl,
} from '../../../state/auth-files'
import { ComparedSides, type ComparedSidesProps } from './ComparedSides'
import '../viewer.css'
import './compare.css'

/** Office files, PDFs and pictures have no lines. */
export const isShownAsFile = ({ path = '' }: Revision): boolean =>
  documentPreviewType({ path }) !== null || (isImageArtifact({ path }) && !/\.svg$/i.test(path))

/**
 * Only the labels are taken over from the sides. `before` and `after` are revisions here and
 * become rendered content below.
 */
interface ComparedFilesProps extends Pick<ComparedSidesProps, 'beforeLabel' | 'afterLabel'> {
  readonly before: Revision
  readonly after: Revision
}

/** Both versions of a file that is no text, as they look. */
export const ComparedFiles = ({ before, after, ...labels }: ComparedFilesProps) => (
  <ComparedSides
    {...labels}
    before={<FileVersion revision={before} />}
    after={<FileVersion revision={after} />}
  />
)

function FileVersion({ revision }: { readonly revision: Revision }) {
  const t = useTexts('artifacts')
  // Set when the preview reports a load error. From then on the message takes the place of the
  // preview for as long as this side stays mounted.
  const [failure, setFailure] = useState('')
  const { path = '', contentUrl } = revision
  const previewType = documentPreviewType({ path })
  // Only documents need the host's support; a picture, which has no preview type, can be shown on
  // any host.
  const canShow = previewType === null || host.supportsDocumentPreview
  if (!contentUrl || !canShow || failure) {
    return <p className="compare-instead">{failure || t('documentPreview.notShown')}</p>
  }
  // A relative address is resolved against the API's origin, while an absolute one keeps its own.
  const url = new URL(contentUrl, host.getApiOrigin()).href
  if (!previewType) return <PictureVersion url={url} />
  const filename = artifactFileName({ path })
  return (
    <DocumentPreview
      source={{ url, previewType, filename }}
      fetchFile={(address, signal) => fetchAuthResource(address, { signal })}
      onLoadError={(error) => setFailure(messageOf(error, t('viewer.loadFileFailed')))}
      // An earlier version lies in no folder, and none should be saved without being asked for.
      fileAction={host.isWeb ? 'open' : 'download'}
      download={() => downloadAuthResource(url, filename)}
      openInDefaultApp={() => void openServerFile(url, filename)}
    />
  )
}

/**
 * A component of its own, because its hook needs an address and `FileVersion` may return before it
 * has one.
 */
function PictureVersion({ url }: { readonly url: string }) {
  const t = useTexts('artifacts')
  const { src, failed } = useAuthenticatedObjectUrl({ url })
  // Checked before `src`: a failed load leaves no picture to wait for, and the spinner would
  // otherwise turn without end.
  if (failed) return <p className="compare-instead">{t('body.imageFailed')}</p>
  if (!src) {
    return (
      <p className="compare-instead">
        <Spinner />
      </p>
    )
  }
  return (
    <div className="viewer-picture">
      <img src={src} alt="" />
    </div>
  )
}
