// What `npm start` sees to before anything is installed or built.
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, test } from 'vitest'

const scripts = join(import.meta.dirname, '../../scripts')

test('only a Node that the build tool runs on is taken, and others learn which one it needs', () => {
  const fits = (version: string) => {
    // The child runs on the Node at hand but sees the version under test, as process.versions is
    // replaced before the check is loaded.
    const script = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } })
      require('./check-node.cjs')`
    const { status, stderr } = spawnSync(process.execPath, ['-e', script], { cwd: scripts })
    if (status !== 0)
      expect(String(stderr)).toBe(
        `Brisel needs Node 20 from 20.19 on, or 22.12 and newer. This is Node ${version}.\n`,
      )
    return status === 0
  }
  const refused = ['12.22.12', '18.20.8', '20.18.3', '21.7.3', '22.11.0']
  const taken = ['20.19.0', '20.20.2', '22.12.0', '23.0.0', '26.15.1']
  // Filtering keeps the order, so the lists are equal only if every refused version failed and
  // every taken one passed.
  expect([...refused, ...taken].filter(fits)).toEqual(taken)
})

test('of several starts at once each waits for its turn, also after one was killed', async () => {
  const turn = JSON.stringify(pathToFileURL(join(scripts, 'turn.mjs')))
  const start = (work: string) => {
    const script = `import { inTurn } from ${turn}
      await inTurn(() => { ${work} })`
    return spawn(process.execPath, ['--input-type=module', '-e', script])
  }
  // Holds its turn in an endless loop and reports once it has it. The kill therefore hits a holder
  // that cannot give the turn back.
  const killed = start(`console.log('begun'); for (;;);`)
  await once(killed.stdout, 'data')
  killed.kill('SIGKILL')
  await once(killed, 'exit')
  const times: number[][] = await Promise.all(
    [1, 2, 3].map(async () => {
      // Keeps the turn for 300 ms and reports when it began and ended.
      const child = start(`const begun = Date.now()
        while (Date.now() < begun + 300);
        console.error(JSON.stringify([begun, Date.now()]))`)
      const [written] = (await once(child.stderr, 'data')) as [Buffer]
      return JSON.parse(String(written)) as number[]
    }),
  )
  // Turns of 0 to 300 and 310 to 610 flatten to a rising row. Had the second begun at 100, the row
  // would be 0, 300, 100, 400 and differ from its sorted self.
  const inOrder = times.toSorted(([one = 0], [other = 0]) => one - other).flat()
  expect(inOrder).toEqual(inOrder.toSorted((one, other) => one - other))
})
