/*
 * Reads the uploaded files out of a form's body, which is held in memory whole. What cannot be
 * read as a form is thrown as `BadBody` with status 400.
 */
import { BadBody } from './calls'
import type { Call } from './calls'

export interface Upload {
  readonly name: string
  readonly mime: string
  readonly bytes: Buffer
}

/** The files of a multipart form under a field's name. */
export async function readUploads({ headers, bytes }: Call, field = 'files') {
  const type = headers['content-type'] ?? ''
  if (!type.startsWith('multipart/form-data')) throw new BadBody(400, 'The files are missing.')
  const body = await bytes()
  // `Response` serves as the parser here; it needs the original content type, which carries the
  // boundary between the parts.
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': type } })
    .formData()
    .catch(() => {
      throw new BadBody(400, 'The files arrived incomplete.')
    })
  // Plain text entries under the same field are dropped; if no file is left, the result is an
  // empty list.
  const files = form.getAll(field).filter((entry) => entry instanceof File)
  return Promise.all(
    files.map(async (file): Promise<Upload> => ({
      name: file.name,
      mime: file.type || 'application/octet-stream',
      bytes: Buffer.from(await file.arrayBuffer()),
    })),
  )
}
