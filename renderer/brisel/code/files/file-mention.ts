import type { WorkspaceFileWindow } from '../../api/coding/operations/files'
import type { PromptReference } from '../../api/coding/records/session'

/** Lines of a file that the person picked, by their numbers. The range may run upwards. */
export interface PickedLines {
  readonly anchor: number
  readonly focus: number
}

export const spanOf = ({ anchor, focus }: PickedLines): readonly [first: number, last: number] =>
  anchor <= focus ? [anchor, focus] : [focus, anchor]

/**
 * What a prompt gets to know of a file.
 * @param picked null for the whole file
 * @param isOneOfSeveral where the task has more folders than this one
 */
export function buildFileMention(
  file: WorkspaceFileWindow,
  picked: PickedLines | null,
  isOneOfSeveral: boolean,
): PromptReference {
  const shownPath = isOneOfSeveral ? `${file.resource_name}/${file.path}` : file.path
  const base = {
    kind: 'mention',
    resource_id: file.resource_id,
    relative_path: file.path,
    content_hash: file.content_hash,
  }
  const path = `${file.resource_id}:${file.path}`
  if (!picked) return { ...base, name: shownPath, path }
  const [first, last] = spanOf(picked)
  const lines = first === last ? `${first}` : `${first}-${last}`
  return {
    ...base,
    name: `${shownPath}:${lines}`,
    path: `${path}#L${lines}`,
    line_start: first,
    line_end: last,
  }
}
