/*
 * Puts preview failures and cut-off previews into words for the person looking at them. Texts come
 * from the shared translator, and their numbers from the same limits table that the preview works
 * with, so a changed limit shows up in the wording by itself.
 */
import { DOCUMENT_PREVIEW_LIMITS, type PreviewType } from '../../../../shared/document-preview'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { mobileDownloadMessage } from '../../state/auth-files'
import type { PreviewErrorCode, PreviewFailure, PreviewLimit } from './preview-error'

const MIB = 1024 * 1024

/**
 * The satisfies clause makes a code without a reason a type error.
 */
const REASONS = {
  'too-large': 'documentPreview.reasons.tooLarge',
  'zip-limit': 'documentPreview.reasons.zipLimit',
  'parse-failed': 'documentPreview.reasons.parseFailed',
  unsupported: 'documentPreview.reasons.unsupported',
  protected: 'documentPreview.reasons.protected',
  timeout: 'documentPreview.reasons.timeout',
  internal: 'documentPreview.reasons.internal',
} as const satisfies Record<PreviewErrorCode, string>

function limitText(limit: PreviewLimit): string {
  const t = sharedTranslator('artifacts')
  const value = DOCUMENT_PREVIEW_LIMITS[limit]
  // Sizes are told in MiB, times in seconds and the rest as plain counts: 26214400 bytes would
  // read as 25, and 30000 ms as 30.
  switch (limit) {
    case 'maxBytes':
    case 'maxInflatedBytes':
    case 'maxZipEntryInflatedBytes':
      return t(`documentPreview.limits.${limit}`, { mib: value / MIB })
    case 'maxZipEntries':
    case 'maxDocxNodes':
      return t(`documentPreview.limits.${limit}`, { count: value })
    case 'readyTimeoutMs':
    case 'progressTimeoutMs':
      return t(`documentPreview.limits.${limit}`, { seconds: value / 1000 })
  }
}

/**
 * A named limit says more than the code, so it wins. The failure's detail is not shown.
 */
export const previewFailureText = ({ code, limit }: PreviewFailure): string =>
  limit ? limitText(limit) : sharedTranslator('artifacts')(REASONS[code])

/** Says that there is more than is shown, and what has the rest. */
export function truncationNote(type: PreviewType, units: number, downloads: boolean): string {
  const t = sharedTranslator('artifacts')
  const {
    maxSheetRows: rows,
    maxSheetColumns: columns,
    maxPdfPages: pages,
  } = DOCUMENT_PREVIEW_LIMITS
  // Every text gets all the values, and the type picks the text that uses them.
  const values = { action: downloads ? 'download' : 'open', count: units, rows, columns, pages }
  return host.isMobileShell
    ? `${t(`documentPreview.truncatedMobile.${type}`, values)} ${mobileDownloadMessage()}`
    : t(`documentPreview.truncated.${type}`, values)
}
