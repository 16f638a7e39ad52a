import type { DocRecord } from '../../shared/documents/document'
import type { DocOp } from '../../shared/documents/operations/operation'
import type { JsonRecord } from '../../shared/json'
import type { FileBeside } from '../store/beside'
import type { Home } from '../store/conversations'
import type { ChangeResult, Documents } from './documents'
import { blocksOf } from './markdown'

/** What an agent can do with documents: the same operations that a person's hand makes. */
export interface DocumentDesk {
  /** Answers with the document's id. Its card stands under the answer. */
  readonly create: (
    title: string,
    markdown: string,
    beside?: readonly FileBeside[],
  ) => Promise<string>
  readonly read: (id: string) => DocRecord | null
  readonly change: (id: string, operations: readonly DocOp[]) => Promise<ChangeResult>
}

export const openDesk = (
  documents: Documents,
  home: () => Home,
  show: (card: JsonRecord) => void,
): DocumentDesk => ({
  async create(title, markdown, beside) {
    const artifact = await documents.create(home(), title, blocksOf(markdown), beside)
    show(await documents.card(artifact))
    return artifact.id
  },
  read(id) {
    const artifact = documents.find(id)
    return artifact ? documents.read(artifact) : null
  },
  async change(id, operations) {
    const artifact = documents.find(id)
    if (!artifact) return { ok: false, reason: 'gone' }
    return documents.change(artifact, { operations, by: 'agent' })
  },
})
