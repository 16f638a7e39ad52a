import { createHash, timingSafeEqual } from 'node:crypto'

const digest = (value: string) => createHash('sha256').update(value).digest()

/** Compares in constant time, whatever the lengths. An empty text is never right. */
export const isSameSecret = (given: string, secret: string): boolean =>
  given !== '' && secret !== '' && timingSafeEqual(digest(given), digest(secret))
