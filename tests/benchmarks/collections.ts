import { type Measured, withPage } from './tools/page'

/** What people still take for at once. */
const KEY_MS = 50

interface Times {
  readonly first: number
  readonly blanks: number
  readonly key: number
}

/** How many there are of each after a few weeks, and after years. A project has ten tasks. */
const SCREENS = [
  { name: 'tasks', few: 50, many: 5000 },
  { name: 'projects', few: 500, many: 5000 },
  { name: 'artifacts', few: 50, many: 2000 },
] as const

/** The screens that list things, with as many as gather in years, beside fifty. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('collection-page', 'measure', async (view) => {
    const measured: Measured[] = []
    for (const { name, ...counts } of SCREENS) {
      const few: Times = await view.evaluate(`measure('${name}', ${counts.few})`)
      const many: Times = await view.evaluate(`measure('${name}', ${counts.many})`)
      measured.push(
        { name: `the first sight of all ${name}`, ratio: many.first / few.first, atMost: 1.5 },
        { name: `a key in the search of ${name}`, ratio: many.key / KEY_MS, atMost: 1 },
        { name: `gaps while scrolling through ${name}`, ratio: many.blanks, atMost: 0 },
      )
    }
    return measured
  })
