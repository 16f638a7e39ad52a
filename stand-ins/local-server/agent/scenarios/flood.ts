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

/** As many events as the longest tasks have, several times as fast: a trial for the page. */
export const flood: Scenario = {
  name: 'flood',
  shows: `streams ${EVENTS.toLocaleString('en')} events in a few seconds`,
  async play({ pause, stage }) {
    const words = SENTENCES.flatMap((sentence) => sentence.match(/\S+\s/g) ?? [])
    const batch = (PER_S * TICK_MS) / 1000
    // The turn's own beginning and end are events too.
    for (let sent = 0; sent < EVENTS - 2; sent += 1) {
      const chapter = sent % 500 === 0
      const word = words[sent % words.length] ?? ''
      const paragraph = sent % 90 === 89 ? '\n\n' : ''
      stage.write(chapter ? `\n\n## Chapter ${sent / 500 + 1}\n\n` : word + paragraph)
      if (sent % batch === batch - 1) await pause(TICK_MS)
    }
  },
}
