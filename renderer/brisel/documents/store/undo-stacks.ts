import type { DocRecord } from '../../../../shared/documents/document'
import {
  undoEntryStillApplies,
  type UndoEntry,
} from '../../../../shared/documents/operations/undo-guard'
import type { SavedBatch } from '../api/documents-api'
import type { BatchKind } from './batch'

const MOST_ENTRIES = 100

export type UndoDirection = 'undo' | 'redo'

/** What can be taken back, and what was taken back and can be done again. */
export class UndoStacks {
  private readonly stacks: Record<UndoDirection, UndoEntry[]> = { undo: [], redo: [] }

  note(kind: BatchKind, { undo, doc }: SavedBatch): void {
    if (kind === 'merge') {
      // It belongs to the change before it, which is taken back as one.
      const last = this.stacks.undo.pop()
      if (last) this.stacks.undo.push({ ...last, after: doc })
      return
    }
    if (undo.length === 0) return
    if (kind === 'edit') this.stacks.redo = []
    this.put(kind === 'undo' ? 'redo' : 'undo', { ops: undo, after: doc })
  }

  put(direction: UndoDirection, entry: UndoEntry): void {
    this.stacks[direction] = [...this.stacks[direction], entry].slice(-MOST_ENTRIES)
  }

  /** Takes the latest entry off. What others changed since is not written over. */
  take(direction: UndoDirection, now: DocRecord): UndoEntry | 'changed' | 'none' {
    const entry = this.stacks[direction].pop()
    if (!entry) return 'none'
    return undoEntryStillApplies(now, entry) ? entry : 'changed'
  }
}
