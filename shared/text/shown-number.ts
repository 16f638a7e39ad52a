import { format } from 'numfmt'

/** Hours, minutes or seconds that go on beyond a day. */
const IS_DURATION = /\[[hms]+\]/i

/** A currency says where its sign comes from. Programs write all figures of a sheet alike, whatever that is. */
const ORIGIN = /(\[\$[^[\]-]+)-[^\]]*/g

/**
 * A number as a spreadsheet's pattern shows it. Below nothing, the library counts minutes from the wrong hour:
 * two and three quarter hours too few would be -2:15.
 */
export function shownNumber(
  given: string,
  value: number | string | boolean,
  options?: Parameters<typeof format>[2],
): string {
  const pattern = given.replaceAll(ORIGIN, '$1')
  if (typeof value !== 'number' || value >= 0 || !IS_DURATION.test(pattern)) {
    return format(pattern, value, options)
  }
  const [first = ''] = pattern.split(';')
  return `-${format(first, -value, options)}`
}
