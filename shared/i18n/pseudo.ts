const LETTERS = 'abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'
const LOOK_ALIKES = 'ȧƀƈḓḗƒɠħīĵķŀḿƞǿƥɋřşŧŭṽẇẋẏẑȦƁƇḒḖƑƓĦĪĴĶĿḾȠǾƤɊŘŞŦŬṼẆẊẎẐ'

const ACCENTED: ReadonlyMap<string, string> = new Map(
  Array.from(LETTERS, (letter, index) => [letter, LOOK_ALIKES.charAt(index)]),
)

/**
 * Makes a text readable but strange, and a third longer: what stays plain on screen comes from no
 * catalogue, and what gets cut has no room for a longer language.
 */
export function pseudoLocalize(text: string): string {
  if (typeof text !== 'string' || text === '') return text
  const accented = text.replace(/[a-z]/gi, (letter) => ACCENTED.get(letter) ?? letter)
  const tail = '~'.repeat(Math.max(1, Math.round(text.length * 0.35)))
  return `[${accented} ${tail}]`
}
