import { createStore } from '../../lib/store'

/** The id of this installation, once the local server has told it. Product analytics read it. */
export const installId = createStore<string | null>(null)
