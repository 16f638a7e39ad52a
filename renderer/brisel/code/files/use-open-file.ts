/*
 * Keeps the state of one opened file: its current window of lines, the picked lines and the last
 * error. Opening and paging go through `read`, where only the latest request may change the state;
 * `refresh` reads the same place again without showing that it loads. `pick` and `close` change
 * the state directly.
 */
import { useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { createLatest } from '../../../lib/latest'
import { messageOf } from '../../../lib/message-of'
import { workspaceFilesApi, type WorkspaceFileWindow } from '../../api/coding/operations/files'
import { spanOf, type PickedLines } from './file-mention'

/** A file is never read whole. */
const WINDOW_LINES = 200
/** Shown above the line that somebody looks for. */
const LEAD = 20

export interface FilePlace {
  readonly resource_id: string
  readonly path: string
  readonly line?: number
}

interface OpenFile {
  readonly file: WorkspaceFileWindow | null
  readonly picked: PickedLines | null
  readonly error: string
}

const NONE: OpenFile = { file: null, picked: null, error: '' }

/** The file that is looked into, some lines at a time. */
export function useOpenFile(taskId: string, onOpened: (file: WorkspaceFileWindow) => void) {
  const [state, setState] = useState(NONE)
  const [isLoading, setIsLoading] = useState(false)
  const [latest] = useState(createLatest)

  const read = async ({ resource_id: resource, path, line }: FilePlace, start: number) => {
    // Taken before the request, so that a later `read` or a `close` makes this one outdated.
    const isLatest = latest()
    setIsLoading(true)
    // The old window stays in view during the read, but its pick goes, since it belongs to lines
    // about to be replaced.
    setState((before) => ({ ...before, picked: null, error: '' }))
    try {
      const lines = [start, start + WINDOW_LINES - 1] as const
      const file = await workspaceFilesApi.file(taskId, resource, path, lines)
      if (!isLatest()) return
      setState({ file, picked: line ? { anchor: line, focus: line } : null, error: '' })
      onOpened(file)
    } catch (failure) {
      const error = messageOf(failure, sharedTranslator('code')('filesPanel.errors.openFile'))
      if (isLatest()) setState((before) => ({ ...before, error }))
    } finally {
      if (isLatest()) setIsLoading(false)
    }
  }

  /** The agent may have written to it. What is picked stays as long as it says the same. */
  const refresh = async () => {
    const { file } = state
    if (!file || isLoading) return
    const lines = [file.line_start, file.line_start + WINDOW_LINES - 1] as const
    const read = workspaceFilesApi.file(taskId, file.resource_id, file.path, lines)
    // A failed refresh is passed over without an error, and the window stays as it was.
    const next = await read.catch(() => null)
    if (!next || next.content_hash === file.content_hash) return
    setState((before) => {
      // Another file or page may have been opened during the request, and the answer then no
      // longer belongs to what is shown. The pick is taken from `before`, so one made in the
      // meantime counts.
      if (before.file !== file) return before
      const isSame = before.picked && textOf(file, before.picked) === textOf(next, before.picked)
      return { ...before, file: next, picked: isSame ? before.picked : null }
    })
  }

  const { file } = state
  return {
    ...state,
    isLoading,
    refresh,
    open: (place: FilePlace) => void read(place, place.line ? Math.max(1, place.line - LEAD) : 1),
    openPrevious: () =>
      file && void read(placeOf(file), Math.max(1, file.line_start - WINDOW_LINES)),
    openNext: () => file && void read(placeOf(file), file.line_end + 1),
    pick: (picked: PickedLines) => setState((before) => ({ ...before, picked })),
    /** Also where one is on its way. */
    close: () => {
      // Outdates a read still under way, so its answer cannot bring the file back. That read will
      // then not reset the loading flag either, which is why it is done here.
      latest()
      setIsLoading(false)
      setState(NONE)
    },
  }
}

export type LookedIntoFile = ReturnType<typeof useOpenFile>

const placeOf = ({ resource_id, path }: WorkspaceFileWindow): FilePlace => ({ resource_id, path })

export function linesOf({ content }: WorkspaceFileWindow): readonly string[] {
  // A final line break leaves an empty piece at the end: `a\nb\n` splits into three, of which two
  // are lines.
  const lines = content.split('\n')
  return content.endsWith('\n') ? lines.slice(0, -1) : lines
}

function textOf(file: WorkspaceFileWindow, picked: PickedLines): string {
  const [first, last] = spanOf(picked)
  return linesOf(file)
    .slice(first - file.line_start, last - file.line_start + 1)
    .join('\n')
}
