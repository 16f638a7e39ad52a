/** What this browser remembers to have happened. */
import { readStored, writeStored } from './storage'

export const isNoted = (key: string): boolean => readStored(key) === 'true'

/** Where it cannot be kept, the next start takes it for the first time. */
export const note = (key: string): void => void writeStored(key, 'true')
