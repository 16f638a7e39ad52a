/** Texts between the page and the voice agent: what may be said aloud, and what people mean. */
import { cut } from '../../../lib/cut'

/**
 * A hard cut that may end in the middle of a word.
 */
export const clip = (text: string, most: number): string => text.slice(0, most)

/** One line, as long as anybody listens. */
export const clipSpoken = (text: string | null | undefined): string =>
  cut((text ?? '').replace(/\s+/g, ' ').trim(), MOST_SPOKEN, MOST_SPOKEN)
/**
 * Declared below its user, which works because `clipSpoken` reads it only when called, after the
 * module has loaded.
 */
const MOST_SPOKEN = 300

/**
 * Three shapes: groups with separators and an optional prefix, a plus with 7 to 15 digits, or 10
 * to 15 digits in a row. It is broad on purpose of matching, so `redactPhoneNumbers` still counts
 * the digits.
 */
const PHONE_NUMBER =
  /(?:\+\d{1,3}[ .-]?)?(?:\(\d{1,4}\)[ .-]?)?\d{2,4}(?:[ .-]\d{2,8}){1,4}|\+\d{7,15}|\b\d{10,15}\b/
const DATE = /^\d{4}-\d{2}-\d{2}$/
/**
 * Spares long decimals: 52.520008 has eight digits and two groups, and would otherwise pass for a
 * number.
 */
const DECIMAL = /^\d+\.\d+$/

/**
 * Only the source text is kept, so the flag is lost here. `\p{Sc}` works again because `FIGURES`
 * sets `u` itself.
 */
const CURRENCY = /\p{Sc}|(?:EUR|USD|GBP|CHF|JPY|CNY|KRW|BRL|INR|CAD|AUD|SEK|NOK|DKK|PLN|CZK)\b/u
  .source
const UNIT = /%|(?:euros?|dollars?|pounds?|yen|[kcm]?m|k?g|t|l|[kMG]?Wh?|[kKMGT]?B|bytes|tokens)\b/
  .source
const TIME = /,?[ T]\d{1,2}[:.]\d{2}(?:[:.]\d{2})?/.source

/** What looks like a phone number, and is none. */
const OTHER_FIGURES = [
  // 2027-01-02 09:00
  String.raw`(?:19|20)\d{2}[-./]\d{1,2}[-./]\d{1,2}(?:${TIME})?(?![.-]?\d)`,
  // 02.01.2027, 02.01.27 09:00
  String.raw`\d{1,2}[-./]\d{1,2}[-./](?:(?:19|20)\d{2}(?:${TIME})?|\d{2}${TIME})(?!\d|[.-]\d{3})`,
  // 2019-2023
  String.raw`(?:19|20)\d{2}(?:[ .-](?:19|20)\d{2})+(?![.-]?\d)`,
  // 12.345.678
  String.raw`\d{1,3}(?:\.\d{3})+(?![.-]?\d)`,
  // 45 000 000
  String.raw`\d{1,3}(?: \d{3})* 000(?![ .-]?\d)`,
  // 12 345 678,90 €
  String.raw`\d{1,3}(?: \d{3})+(?:[.,]\d+)? ?(?:${CURRENCY}|${UNIT})`,
  // $12 345 678
  String.raw`(?<=(?:${CURRENCY}) ?)\d{1,3}(?: \d{3})+(?![ .-]?\d)`,
].join('|')

/**
 * At each position the harmless figures are tried first and swallowed whole, so no part of them
 * can be taken for a phone number. They must contain no capturing group, because the first group
 * is what marks a phone number. The lookbehind keeps them from starting inside a longer run of
 * digits.
 */
const FIGURES = new RegExp(String.raw`(?<!\d)(?:${OTHER_FIGURES})|(${PHONE_NUMBER.source})`, 'gu')

/** Numbers that reach people are nobody's business but theirs. */
export const redactPhoneNumbers = (text: string): string =>
  text.replace(FIGURES, (run: string, phone: string | undefined) => {
    // Counts digits without separators: `(030) 1234 5678` has 11 and is hidden, while `12-34` has
    // 4 and stays.
    const digits = run.replace(/\D/g, '').length
    const isNumber = digits >= 7 && digits <= 15 && !DATE.test(run) && !DECIMAL.test(run)
    return phone && isNumber ? '[phone number]' : run
  })

/**
 * Stops at the nearest closing fence, so text between two blocks is kept. `[^]` also matches line
 * breaks.
 */
const CODE = /```[^]*?```/g

/** An answer as the voice agent gets it to say. */
export function spokenAnswer(answer: string, most = 6000): string {
  const text = answer.replace(CODE, '[a block shown in the task]').trim()
  if (text === '') {
    return 'Vekko finished without a written answer. The task on screen shows what it did.'
  }
  // Redaction comes before the cut, so a number at the limit is not left half visible.
  const safe = redactPhoneNumbers(text)
  return safe.length > most ? `${safe.slice(0, most)}… (the rest is in the task on screen)` : safe
}

/**
 * Split at a comma and a space, and compared with cleaned text, so phrases must be lower case,
 * with straight apostrophes and no other punctuation.
 */
const GOODBYES = [
  'bye, bye bye, goodbye, good bye, bye now, see you, see ya, see you later, talk later',
  "talk to you later, later, catch you later, you're dismissed, you are dismissed, dismissed",
  'you can hang up, hang up, you can go, you can leave, you may go, you can go now, end the call',
  "end this call, stop the call, close the call, end call, hang up the call, that's all, that is all",
  "that'll be all, that will be all, that's it for now, that's it for today, we're done, we are done",
  "we're done here, i'm all set, nothing else, over and out, adiós, adios, hasta luego, tchau",
  'até logo, au revoir, tschüss, ciao, arrivederci',
]
/**
 * These may surround a farewell but never make one: "thanks" alone does not end a call.
 */
const FILLERS = [
  'ok, okay, alright, all right, right, great, perfect, cool, awesome, nice, good, no, thanks',
  'thank you, thanks a lot, thank you so much, thanks so much, cheers, got it, sounds good, vekko',
  'so, well, yeah, yes, please, for now, for today, now, man',
]

/** Any of the phrases, the longest first. */
const anyOf = (lists: readonly string[]): string =>
  lists
    .flatMap((list) => list.split(', '))
    .toSorted((one, other) => other.length - one.length)
    .join('|')

const SAYS_GOODBYE = new RegExp(`(?:^|\\s)(?:${anyOf(GOODBYES)})(?=\\s|$)`)
/**
 * The whole text has to be made of known phrases, so one other word is enough to fail it.
 */
const SAYS_NOTHING_ELSE = new RegExp(`^(?:(?:${anyOf([...GOODBYES, ...FILLERS])})(?:\\s+|$))+$`)
const LONGEST_GOODBYE = 120

/** Whether somebody only takes their leave. */
export function isGoodbye(said: string): boolean {
  // Curly apostrophes are straightened before punctuation is removed, or "that’s" would break into
  // two words. "that’s all for today, thank you" ends as three known phrases in a row.
  const text = said
    .toLowerCase()
    .replace(/[’`]/g, "'")
    .replace(/[^\p{L}\p{N}'\s]+/gu, ' ')
    .replace(/\s+/g, ' ')
    .trim()
  if (text === '' || text.length > LONGEST_GOODBYE) return false
  // Both are needed: "say goodbye to ann" passes the first and fails the second, and "thanks" does
  // the opposite.
  return SAYS_GOODBYE.test(text) && SAYS_NOTHING_ELSE.test(text)
}

/** The text once a dictated piece has arrived. */
export function joinDictatedText(text: string, piece: string, startsPhrase: boolean): string {
  if (!startsPhrase) return text + piece
  const words = piece.trimStart()
  // No space is added when either side is empty or the text already ends in one, so a blank piece
  // changes nothing.
  return words === '' || text === '' || /\s$/.test(text) ? text + words : `${text} ${words}`
}
