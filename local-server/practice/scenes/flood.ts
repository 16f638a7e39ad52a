import type { Scenario } from './director'

const EVENTS = 10_000
const PER_S = 2000
const TICK_MS = 20

const SENTENCES = [
  'The oven was warm before the street was. ',
  'Flour hung in the light like a slow kind of snow. ',
  'She counted the loaves, lost count, and began again. ',
  'Outside, the first ferry sounded its horn twice. ',
  'Nobody had ordered the cardamom knots, and nobody would leave without one. ',
]

const SENTENCES_A_PARAGRAPH = 7
const PARAGRAPHS_A_CHAPTER = 8

/** What it tells, a word an event. */
function* words(): Generator<string> {
  for (let sentence = 0; ; sentence += 1) {
    const paragraph = Math.floor(sentence / SENTENCES_A_PARAGRAPH)
    if (sentence % SENTENCES_A_PARAGRAPH === 0) {
      const isChapter = paragraph % PARAGRAPHS_A_CHAPTER === 0
      const chapter = paragraph / PARAGRAPHS_A_CHAPTER + 1
      yield isChapter ? `\n\n## Chapter ${chapter}\n\n` : '\n\n'
    }
    // Another step in each round, so that no paragraph repeats the one before.
    const round = Math.floor(sentence / SENTENCES.length)
    const next = SENTENCES[(sentence * ((round % 4) + 1)) % SENTENCES.length] ?? ''
    yield* next.match(/\S+\s/g) ?? []
  }
}

/** As many events as the longest tasks have, several times as fast: a trial for the page. */
export const flood: Scenario = {
  name: 'flood',
  shows: `streams ${EVENTS.toLocaleString('en')} events in a few seconds`,
  async play({ pause, stage }) {
    const story = words()
    const batch = (PER_S * TICK_MS) / 1000
    // The turn's own beginning and end are events too.
    for (let sent = 0; sent < EVENTS - 2; sent += 1) {
      stage.write(story.next().value)
      if (sent % batch === batch - 1) await pause(TICK_MS)
    }
  },
}
