import type { DocAskRequest } from '../../lib/artifacts/doc-request'

/** Hands a request to the agent. Answers whether it went out: what did not, stays where it was written. */
export type AskFromDoc = (request: DocAskRequest) => Promise<boolean>

/** What a person remarks on in a document. */
export interface DocComment {
  readonly tab: string
  readonly blockIds: readonly string[]
  readonly quote: string
  readonly text: string
}
