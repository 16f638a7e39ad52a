import { PREVIEW_TYPES, type PreviewType } from '../../../../shared/document-preview'
import { host } from '../../../platform/host'
import { isLiveApp, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

type File = Pick<ArtifactRecord, 'ext' | 'canonicalPath' | 'file_path' | 'path'>

/** The kind of office or PDF file that an artifact is, told by its ending. */
export function documentPreviewType(file: File): PreviewType | null {
  const path = file.canonicalPath || file.file_path || file.path || ''
  const ending = (file.ext || /\.[^.\W_]+$/.exec(path)?.[0] || '').toLowerCase()
  return PREVIEW_TYPES.find((type) => ending === `.${type}`) ?? null
}

/** A desktop says whether it keeps the frame where it is. */
export const canPreviewDocument = (
  artifact: ArtifactRecord,
  { supportsDocumentPreview }: Pick<typeof host, 'supportsDocumentPreview'> = host,
): boolean =>
  supportsDocumentPreview &&
  Boolean(artifact.draftUrl) &&
  !isLiveApp(artifact) &&
  documentPreviewType(artifact) !== null
