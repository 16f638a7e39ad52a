import { type Measured, withPage } from './tools/page'

/** What people still take for at once. */
const KEY_MS = 50

interface Times {
  readonly first: number
  readonly blanks: number
  readonly key: number
}

/** The screens of tasks and projects, with as many as gather in years, beside fifty. */
export const run = (): Promise<readonly Measured[]> =>
  withPage('collection-page', 'measure', async (view) => {
    const measured: Measured[] = []
    for (const name of ['tasks', 'projects']) {
      const few: Times = await view.evaluate(`measure('${name}', ${name === 'tasks' ? 50 : 500})`)
      const many: Times = await view.evaluate(`measure('${name}', 5000)`)
      measured.push(
        { name: `the first sight of all ${name}`, ratio: many.first / few.first, atMost: 1.5 },
        { name: `a key in the search of ${name}`, ratio: many.key / KEY_MS, atMost: 1 },
        { name: `gaps while scrolling through ${name}`, ratio: many.blanks, atMost: 0 },
      )
    }
    return measured
  })
