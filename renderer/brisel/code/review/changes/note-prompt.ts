import type { CodeDiffFile } from '../../../api/coding/records/review'

/**
 * Tells the agent what a person has to say about a file. It reads English in every language of the page.
 * @param lines in English, where the note is about some of them
 */
export function reviewNotePrompt(
  file: CodeDiffFile,
  folderName: string,
  note: string,
  lines?: string,
): string {
  const place = `${file.folder_name || folderName}/${file.path}${lines ? ` at ${lines}` : ''}`
  return [
    `Address this review note for ${place}:`,
    note,
    'Inspect the current diff, make the smallest correct change, run the relevant checks, and report what changed.',
  ].join('\n\n')
}
