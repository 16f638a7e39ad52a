import type { DocRecord } from '../../shared/documents/document'
import type { DocOp } from '../../shared/documents/operations/operation'
import type { JsonRecord } from '../../shared/json'
import type { FileBeside } from '../store/artifacts'
import type { Home } from '../store/conversations'
import type { ChangeResult, Documents } from './documents'
import type { Version } from './history'
import { blocksOf } from './markdown'

/** What an agent can do with documents in one turn: the same operations that a person's hand makes. */
export interface DocumentDesk {
  /** Answers with the document's id. Its card stands under the answer. */
  readonly create: (
    title: string,
    markdown: string,
    beside?: readonly FileBeside[],
  ) => Promise<string>
  /** One that the person looks at. */
  readonly read: (id: string) => DocRecord | null
  /** Its file may have been replaced outside the app since. */
  readonly readNow: (id: string) => Promise<DocRecord | null>
  readonly change: (id: string, operations: readonly DocOp[]) => Promise<ChangeResult>
  /** The newest first: the document as it is now. */
  readonly versions: (id: string) => readonly Version[]
  /** False where there is no such version. */
  readonly putBack: (id: string, rev: number) => Promise<boolean>
}

export const openDesk = (
  documents: Documents,
  home: () => Home,
  show: (card: JsonRecord) => void,
): DocumentDesk => {
  const touched = new Set<string>()
  return {
    async create(title, markdown, beside) {
      const artifact = await documents.create(home(), title, blocksOf(markdown), beside)
      touched.add(artifact.id)
      show(await documents.card(artifact))
      return artifact.id
    },
    read(id) {
      const artifact = documents.find(id)
      return artifact ? documents.read(artifact) : null
    },
    async readNow(id) {
      const artifact = documents.find(id)
      return artifact ? documents.readNow(artifact) : null
    },
    async change(id, operations) {
      const artifact = documents.find(id)
      if (!artifact) return { ok: false, reason: 'gone' }
      // What one request changed can be taken back without what the one before did.
      const result = await documents.change(artifact, {
        operations,
        by: 'agent',
        isAnew: !touched.has(artifact.id),
      })
      if (result.ok) touched.add(artifact.id)
      return result
    },
    versions(id) {
      const artifact = documents.find(id)
      return artifact ? documents.history(artifact) : []
    },
    async putBack(id, rev) {
      const artifact = documents.find(id)
      return artifact !== undefined && (await documents.restore(artifact, rev)) !== null
    },
  }
}
