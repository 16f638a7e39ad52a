import type { JsonRecord } from '../../../../shared/json'
import { createStore } from '../../../lib/store'

/** What another member shares and the person asked to see, until it is there. */
export const awaitedShare = createStore<JsonRecord | null>(null)
