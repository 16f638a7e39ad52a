import type { ModelMessage } from '../../models/model'
import { hasPictures, withoutPictures } from '../../models/pictures'
import type { Refused } from '../../models/refusals'
import type { Texts } from '../texts/texts'
import { resultsIn, roundOf, withResults } from './brief'
import type { Brief, Round } from './brief'
import { mostToolsIn, withFewerTools, withoutOdd } from './fewer-tools'
import { withinRoom } from './room'
import type { Less } from './room'

/**
 * Small models know no tools and no pictures, and have room for little. Their servers refuse what is
 * beyond them, and would refuse it with every message to come.
 *
 * @param systemOf what a model is told besides the conversation
 * @returns what to try next, or null when the refusal is about something else
 */
export function makeDo(
  brief: Brief,
  { refusal, excesses }: Refused,
  systemOf: (brief: Brief) => string,
): Less | null {
  const readable = withoutOdd(brief.tools, refusal)
  if (readable.length < brief.tools.length) return quietly({ ...brief, tools: readable })
  const most = mostToolsIn(refusal, brief.tools.length)
  const fewer = most !== null && withFewerTools(brief, brief.tools.length - most, () => 1)
  if (fewer) return quietly(fewer)
  const without = {
    'older pictures': () => quietly(withoutOlderPictures(brief)),
    // What was said alone had passed.
    'a picture': () =>
      brief.rounds.some(showsPictures)
        ? quietly(withoutLooking(brief))
        : withoutWhatIsAttached(brief, 'picturesRefused', [refusal.trim()]),
    room: () => withinRoom(brief, refusal, systemOf),
    // Who has answered knows them. Then it is about a result, or a call.
    tools: () =>
      brief.tools.length > 0 && !brief.needsTools && brief.rounds.length === 0
        ? quietly({ ...brief, tools: [] })
        : null,
    pictures: () =>
      brief.tools.some(({ givesPictures }) => givesPictures) || brief.rounds.some(showsPictures)
        ? quietly(withoutLooking(brief))
        : withoutWhatIsAttached(brief, 'picturesLeftOut'),
  }
  return excesses.reduce<Less | null>((found, excess) => found ?? without[excess](), null)
}

const quietly = (brief: Brief | null): Less | null => brief && { brief, notice: null }

const showsPictures = (round: Round) => resultsIn(round).some(hasPictures)
const withoutViews = (round: Round) => withResults(round, withoutPictures)

/** It still reads what stands there. */
const withoutLooking = (brief: Brief): Brief => ({
  ...brief,
  isBlind: true,
  tools: brief.tools.filter(({ givesPictures }) => !givesPictures),
  rounds: brief.rounds.map(withoutViews),
})

/** Some providers take no more than five. */
function withoutOlderPictures(brief: Brief): Brief | null {
  const said = withoutOlder(brief.said, hasPictures, withoutPictures)
  if (said) return { ...brief, said }
  const rounds = withoutOlder(brief.rounds, showsPictures, withoutViews)
  return rounds && { ...brief, rounds }
}

/** Null where there is only one. */
function withoutOlder<One>(
  all: readonly One[],
  isMeant: (one: One) => boolean,
  without: (one: One) => One,
): readonly One[] | null {
  const newest = all.findLastIndex(isMeant)
  return all.findIndex(isMeant) < newest
    ? all.map((one, at) => (at < newest ? without(one) : one))
    : null
}

/** By the person, also while the model was at work. */
function withoutWhatIsAttached(
  brief: Brief,
  notice: keyof Texts['notices'],
  about: readonly string[] = [],
): Less | null {
  const { said, rounds } = brief
  const isSeen = (one: ModelMessage) => one.role === 'user' && hasPictures(one)
  const without = (one: ModelMessage) => (one.role === 'user' ? withoutPictures(one) : one)
  if (!said.some(hasPictures) && !rounds.some(({ messages }) => messages.some(isSeen))) return null
  const less = rounds.map(({ messages, outline }) => roundOf(messages.map(without), outline))
  return { brief: { ...brief, said: said.map(withoutPictures), rounds: less }, notice, about }
}
