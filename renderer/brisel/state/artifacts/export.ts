/** Other forms of an artifact: the local server makes the file, the page saves it. */
import { sharedTranslator, type PlainTextKey } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { exportArtifactSource, type ExportedFile } from '../../api/artifact-workspace'
import { refusalStatus } from '../../api/core'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { downloadAuthResource, fileNameFromPath, mobileDownloadMessage } from '../auth-files'
import { logDownloaded } from '../publishing/share-events'

/** The same in every language. */
export const EXPORT_FORMATS = { html: 'HTML', docx: 'Word', pdf: 'PDF' } as const
export type ExportFormat = keyof typeof EXPORT_FORMATS

export const isExportFormat = (format: string): format is ExportFormat =>
  Object.hasOwn(EXPORT_FORMATS, format)

export interface ExportNotice {
  readonly tone: 'info' | 'error'
  readonly text: string
}

const REFUSALS: Readonly<Record<number, PlainTextKey<'projects'>>> = {
  413: 'messages.artifactExport.cannotExport',
  422: 'messages.artifactExport.cannotExport',
  429: 'messages.artifactExport.alreadyRunning',
  503: 'messages.artifactExport.pdfBusy',
  504: 'messages.artifactExport.pdfTooLong',
}

/** Answers what the person should know of it, which may be nothing. */
export async function exportArtifact(
  artifact: ArtifactRecord,
  format: ExportFormat,
): Promise<ExportNotice | null> {
  const t = sharedTranslator('projects')
  if (host.isMobileShell) return { tone: 'error', text: mobileDownloadMessage() }
  let file: ExportedFile
  try {
    file = await exportArtifactSource(artifact, format)
  } catch (error) {
    const key = REFUSALS[refusalStatus(error)] ?? 'messages.artifactExport.failed'
    return { tone: 'error', text: t(key) }
  }
  const { filename, omittedCount: count } = file
  const omitted = count > 0 ? t('messages.artifactExport.omittedReferences', { count }) : ''
  const isSaved = await save(file).catch(() => false)
  if (isSaved) logDownloaded({ artifact, entry: 'viewer' }, format)
  if (isSaved) return omitted ? { tone: 'info', text: omitted } : null
  const notSaved = t('messages.artifactExport.notSaved', { filename })
  return { tone: 'error', text: `${notSaved} ${omitted}`.trim() }
}

async function save({ filename, address }: ExportedFile): Promise<boolean> {
  if (address === '') return false
  const url = new URL(address, host.getApiOrigin())
  url.searchParams.set('download', '1')
  return downloadAuthResource(url.href, fileNameFromPath(filename, 'artifact'))
}
