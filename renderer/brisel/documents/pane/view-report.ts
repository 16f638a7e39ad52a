/*
 * Builds the description of what a viewer has before them: document, tab, mode and selection.
 * keptSelection cuts a selection to size and notes its tab, and viewReport later compares that tab
 * with the one shown.
 */
import type { DocRecord, DocTab } from '../../../../shared/documents/document'
import type { DocSelection, DocView } from '../../lib/artifacts/doc-request'

const MOST_BLOCKS = 50
/**
 * Counted in UTF-16 units, as slice does.
 */
const LONGEST_QUOTE = 2000

export interface KeptSelection extends DocSelection {
  readonly tabId: string
}

/** What was selected last, no more of it than a message can carry. */
export const keptSelection = (
  selection: DocSelection | null,
  tabId: string,
): KeptSelection | null =>
  selection && {
    tabId,
    blockIds: selection.blockIds.slice(0, MOST_BLOCKS),
    quote: selection.quote.slice(0, LONGEST_QUOTE),
  }

interface Viewed {
  readonly documentId: string
  readonly projectId: string | null
  readonly doc: DocRecord
  readonly tab: DocTab
  readonly canEdit: boolean
  readonly selection: KeptSelection | null
}

export const viewReport = (viewed: Viewed): DocView => {
  // A selection made in another tab is left out: the spread of false or undefined adds no key at
  // all, so the report has no selection field then.
  const { doc, tab, selection } = viewed
  return {
    artifactId: viewed.documentId,
    projectId: viewed.projectId ?? 'local',
    title: doc.title,
    tab: tab.id,
    tabTitle: tab.title,
    rev: doc.rev,
    mode: viewed.canEdit ? 'edit' : 'view',
    ...(selection?.tabId === tab.id && {
      selection: { blockIds: selection.blockIds, quote: selection.quote },
    }),
  }
}
