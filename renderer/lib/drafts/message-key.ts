import { randomText } from '../random-text'

/**
 * Names a message from its first letter on. The server keeps the name with it: so a page knows its own
 * messages again, and one that is sent twice is one.
 */
export const makeMessageKey = (): string => `a_${Date.now().toString(36)}_${randomText(8)}`
