/** What a message tells the agent of the document that is open beside it. */
import { cut } from '../../../lib/cut'
import type { DocContext } from '../turn/types'

export interface DocSelection {
  readonly blockIds: readonly string[]
  readonly quote: string
}

/** What a person is looking at. */
export interface DocView extends DocContext {
  readonly artifactId: string
  readonly projectId: string
  readonly title: string
  readonly tab: string
  readonly tabTitle: string
  readonly rev: number
  readonly mode: 'edit' | 'view'
  readonly selection?: DocSelection
}

/** What a person asks of the agent from within a document. */
export interface DocAskRequest extends DocSelection {
  readonly request: string
  readonly tabId: string
  readonly mode: 'write' | 'edit'
}

const DOC_QUOTE_MAX = 220

/** The message that the chat shows, and what goes to the agent beside it. */
export function docRequestMessage(
  { artifactId, projectId }: Pick<DocView, 'artifactId' | 'projectId'>,
  { blockIds, quote, request, tabId, mode }: DocAskRequest,
): { readonly text: string; readonly docContext: DocContext } {
  const words = mode === 'write' ? '' : quote.replaceAll(/\s+/g, ' ').trim()
  return {
    text: words ? `> ${cut(words, DOC_QUOTE_MAX)}\n\n${request}` : request,
    docContext: {
      artifactId,
      projectId,
      tab: tabId,
      selection: { blockIds, ...(quote && { quote }) },
      request,
    },
  }
}
