/** What a person remarks on in a document. */
export interface DocComment {
  readonly tab: string
  readonly blockIds: readonly string[]
  readonly quote: string
  readonly text: string
}
