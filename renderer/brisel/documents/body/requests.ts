/** What a person asks of the agent from within a document. */
export interface DocAskRequest {
  readonly blockIds: readonly string[]
  readonly quote: string
  readonly request: string
  readonly tabId: string
  readonly mode: 'write' | 'edit'
}

export interface DocComment {
  readonly tab: string
  readonly blockIds: readonly string[]
  readonly quote: string
  readonly text: string
}
