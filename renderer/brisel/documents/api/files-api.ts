import { asRecord, isRecord, parseJson, textOf } from '../../../../shared/json'
import { sharedTranslator } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { ApiError, BASE, authFetch } from '../../api'
import { docExportPath, docPath } from '../../api/doc-path'
import {
  filenameFromContentDisposition,
  mobileDownloadMessage,
  saveBlobAs,
} from '../../state/auth-files'

const texts = sharedTranslator('docs')

const TOO_LARGE = 413

async function fetchExport(
  project: string | null,
  id: string,
  format: string,
  more = '',
): Promise<Response> {
  const response = await authFetch(BASE + docExportPath(project, id, format) + more)
  if (response.ok) return response
  const { status } = response
  throw new ApiError(texts('export.failedStatus', { status }), { status })
}

/** Saves the document in another form. Answers the name of the file. */
export async function downloadDocExport(
  project: string | null,
  id: string,
  format: string,
): Promise<string> {
  if (host.isMobileShell) throw new Error(mobileDownloadMessage())
  const response = await fetchExport(project, id, format)
  const told = response.headers.get('Content-Disposition')
  const name = filenameFromContentDisposition(told, `doc.${format}`)
  saveBlobAs(await response.blob(), name)
  return name
}

export const fetchDocMarkdown = async (project: string | null, id: string): Promise<string> =>
  // Nobody wants to paste the bytes of a picture.
  (await fetchExport(project, id, 'md', '&pictures=false')).text()

async function imageFailure(response: Response): Promise<ApiError> {
  const { status } = response
  if (status === TOO_LARGE) return new ApiError(texts('notice.imageTooLarge'), { status })
  const body = parseJson(await response.text().catch(() => ''))
  const detail = asRecord(asRecord(body)['detail'])
  const message = textOf(detail['message']) || texts('notice.imageFailedStatus', { status })
  return new ApiError(message, { status })
}

/** Keeps a picture beside the document. Answers what its blocks call it. */
export async function uploadDocImage(
  project: string | null,
  id: string,
  file: File,
): Promise<string> {
  const response = await authFetch(`${BASE}${docPath(project, id)}/images`, {
    method: 'POST',
    headers: { 'Content-Type': file.type || 'application/octet-stream' },
    body: file,
  })
  if (!response.ok) throw await imageFailure(response)
  const answer: unknown = await response.json()
  return isRecord(answer) ? textOf(answer['src']) : ''
}
