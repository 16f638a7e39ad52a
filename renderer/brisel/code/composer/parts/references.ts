/** Files and places in files that go along with a prompt. */
import { sharedTranslator } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import type { PromptReference } from '../../../api/coding/records/session'

export const MAX_PROMPT_REFERENCES = 20

/** Where it lies, for people. The path may begin with the id of a resource. */
export const placeOfReference = ({ path, relative_path: place }: PromptReference): string =>
  place || path

/** What is there already stays, and what is too much is left out. */
export function mergePromptReferences(
  current: readonly PromptReference[],
  added: readonly PromptReference[],
): readonly PromptReference[] {
  const byPath = new Map(current.map((one) => [one.path, one]))
  for (const one of added) if (!byPath.has(one.path)) byPath.set(one.path, one)
  return [...byPath.values()].slice(0, MAX_PROMPT_REFERENCES)
}

type LocalFiles =
  | { readonly ok: true; readonly references: readonly PromptReference[] }
  | { readonly ok: false; readonly reason: string }

/** The agent reads files where they lie: without a path, none of them can be taken. */
export function localFileReferences(files: readonly File[]): LocalFiles {
  const references = files.flatMap((file): PromptReference[] => {
    const path = host.getPathForFile(file)
    const kind = file.type.startsWith('image/') ? 'local_image' : 'mention'
    return path ? [{ name: file.name, path, kind }] : []
  })
  return references.length === files.length
    ? { ok: true, references }
    : { ok: false, reason: sharedTranslator('code')('promptReferences.desktopOnly') }
}
