/*
 * Divides by 1024 until the number fits its unit, with TB as the last: 1536 bytes become 1.5 KB.
 */
import { formatTenths } from '../../lib/i18n'

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB'] as const

/** "1.5 KB". */
export function sizeText(bytes: number): string {
  let [size, unit] = [bytes, 0]
  while (size >= 1024 && unit < UNITS.length - 1) [size, unit] = [size / 1024, unit + 1]
  return `${size < 10 && unit > 0 ? formatTenths(size) : Math.round(size)} ${UNITS[unit]}`
}
