import type { AnchorRect } from './place-floating'

/** What is written in the small composer beside a block, and about what. */
export interface ComposerTarget {
  /** A section to write here, a change of the blocks, or a comment on them. */
  readonly mode: 'write' | 'edit' | 'comment'
  readonly rect?: AnchorRect
  readonly blockIds: readonly string[]
  readonly quote: string
}
