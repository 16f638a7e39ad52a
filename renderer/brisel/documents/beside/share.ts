import { createStore } from '../../../lib/store'
import type { PanelRange } from '../../components/common/panel-size'

/** How much of the width the document may take from its task. */
export const DOC_RANGE: PanelRange = { min: 0.32, max: 0.78, step: 0.02, isShare: true }

/** The same for all documents, for as long as the window lives. */
export const docShare = createStore(0.58)

export const docSplitColumns = (share: number): string =>
  `minmax(min(320px, 40%), 1fr) minmax(min(400px, 60%), ${Math.round(share * 1000) / 10}%)`
