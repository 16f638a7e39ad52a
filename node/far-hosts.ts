import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net'

/** As long as other programs wait before they ask again. */
const NEXT_ADDRESS_AFTER_MS = 2000

/**
 * A host with several addresses gets a quarter of a second for each from the runtime. On a slow line, as from a
 * train or another continent, that is too short for all of them, and nothing could be reached.
 */
export const reachFarHosts = () => setDefaultAutoSelectFamilyAttemptTimeout(NEXT_ADDRESS_AFTER_MS)
