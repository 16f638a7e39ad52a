import { formatList, sharedTranslator } from '../../lib/i18n'

interface UploadAnswer {
  readonly results: readonly { readonly name?: string; readonly ok?: boolean }[]
}

/** Names the files that a project could not take. Empty when it has them all. */
export function projectUploadSummary({ results }: UploadAnswer): string {
  const left = results.flatMap(({ ok, name }) => (ok === false && name ? [name] : []))
  if (left.length === 0) return ''
  return sharedTranslator('projects')('messages.projectUploads.notUploaded', {
    files: formatList(left),
  })
}
