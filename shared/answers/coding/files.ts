/** What lies in a folder of a task. Paths begin at the folder. */
export interface FolderEntry {
  readonly resource_id: string
  readonly path: string
  readonly name: string
  readonly kind: 'directory' | 'file'
}

interface Place {
  readonly resource_id: string
  readonly resource_name: string
  readonly path: string
}

/** Some lines of a file, counted from 1. */
export interface FileWindow extends Place {
  readonly name: string
  readonly content: string
  readonly line_start: number
  readonly line_end: number
  readonly line_count: number
  readonly truncated: boolean
  readonly content_hash: string
}

/** A file whose name fits, or a line of one. */
export interface SearchHit extends Place {
  readonly line?: number
  readonly preview?: string
}

/** A file, or lines of one, that a prompt speaks of. Its path tells one from another. */
export interface Mention {
  readonly name: string
  readonly path: string
  readonly kind: 'mention'
  readonly resource_id: string
  readonly relative_path: string
  readonly line_start?: number
  readonly line_end?: number
  readonly content_hash?: string
}
