/*
 * Runs BrowserDownloads in a temporary folder with made-up transfers. begin hands over a Download
 * that records the calls made on it, and returns the function that ends the transfer. Moving and
 * marking files take their own time, so the tests poll the reports and the folder. The two tables
 * at the end check only how files and account folders are named.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { BrowserDownload } from '../../../shared/ipc-records'
import type { Download } from '../../../shell/types'
import type { TabHooks } from '../tab-types'
import { BrowserDownloads } from './browser-downloads'
import { accountDownloadsFolder, ReservedPaths, uniqueDownloadPath } from './download-place'

let root: string
let canMark: boolean
let byPerson: boolean
let reports: BrowserDownload[]
let downloads: BrowserDownloads

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'brisel-downloads-'))
  ;[canMark, byPerson, reports] = [true, false, []]
  // canMark is read at each call, so a test can make marking fail after the object is built.
  downloads = new BrowserDownloads(join(root, 'Downloads'), async () => {
    if (!canMark) throw new Error('no mark')
  })
})
afterEach(() => rmSync(root, { recursive: true }))

const saved = () => {
  const folder = join(root, 'Downloads', 'Brisel browser')
  // The folder is made only when it is needed, so a missing one counts as empty.
  return existsSync(folder) ? readdirSync(folder) : []
}
const lastState = () => reports.at(-1)?.state

/** A page of the task "s" saves a file. `end` is what becomes of the transfer. */
function begin(suggestedName: string) {
  const calls: string[] = []
  let path = ''
  let done: Parameters<Download['onDone']>[0] = () => {}
  const end = (state: 'completed' | 'cancelled' | 'failed') => {
    // Stands in for the transfer's writing: the file appears at the path last given to saveTo,
    // which must therefore have been called before.
    if (state === 'completed') {
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, suggestedName)
    }
    done(state, path)
  }
  const download: Download = {
    url: '',
    view: null,
    suggestedName,
    saveTo: (to) => void (path = to),
    pause: () => void calls.push('pause'),
    resume: () => void calls.push('resume'),
    // Ends the transfer within the call itself. A cancel that comes before onDone meets the empty
    // listener and reports nothing.
    cancel() {
      calls.push('cancel')
      end('cancelled')
    },
    onProgress: () => () => {},
    onDone(listener) {
      done = listener
      return () => {}
    },
  }
  const hooks = {
    sessionId: 's',
    personHolds: () => byPerson,
    download: (entry: BrowserDownload) => void reports.push(entry),
  } as Partial<TabHooks> as TabHooks
  downloads.begin(join(root, 'home'), download, hooks)
  // The first report is made before begin returns, so the last one carries this download's id.
  return { id: reports.at(-1)?.id ?? '', calls, end }
}

test('what the person saves lands at once, each under a name of its own', async () => {
  byPerson = true
  // The names differ only in case, which some file systems ignore, so the second gets a number.
  // Neither file exists yet when the second name is chosen.
  const files = [begin('Report.pdf'), begin('report.pdf')]
  for (const file of files) file.end('completed')
  await expect.poll(lastState).toBe('completed')
  await expect.poll(saved).toEqual(['Report.pdf', 'report (1).pdf'])
  canMark = false
  begin('unmarked').end('completed')
  await expect.poll(lastState).toBe('interrupted')
  // The file that couldn't be marked was removed, so the two from before are all there is.
  expect(saved()).toHaveLength(2)
})

test('what a page saves for the agent waits for the person', async () => {
  const [early, late, no] = [begin('a.txt'), begin('b.txt'), begin('c.txt')]
  expect(early.calls).toEqual(['pause'])
  // The transfer ends before the person answers. The file stays out of sight, and an answer in
  // another task's name changes nothing.
  early.end('completed')
  downloads.answer('other', early.id, true)
  expect(saved()).toEqual([])
  downloads.answer('s', early.id, true)
  await expect.poll(saved).toEqual(['a.txt'])
  downloads.answer('s', late.id, true)
  // Here the answer comes first, so the paused transfer has to be resumed.
  expect(late.calls).toEqual(['pause', 'resume'])
  late.end('completed')
  await expect.poll(saved).toEqual(['a.txt', 'b.txt'])
  downloads.answer('s', no.id, false)
  await expect.poll(lastState).toBe('cancelled')

  // The three above are answered and no longer count. These five fill the limit, and the sixth is
  // cancelled without ever being paused.
  for (let count = 0; count < 5; count++) begin(`${count}`)
  expect(begin('../one/too.many').calls).toEqual(['cancel'])
  expect(reports.at(-1)).toMatchObject({ name: 'too.many', state: 'cancelled' })
  downloads.dropWaiting('s')
  // Dropping the five makes room for a new question.
  expect(begin('again').calls).toEqual(['pause'])
  await BrowserDownloads.clearStaging(join(root, 'home'))
  expect(readdirSync(join(root, 'home'))).toEqual([])
})

// The last two rows show the limit of 200 bytes with the ending kept: 98 times "ä" at two bytes is
// 196, and ".pdf" adds 4.
test.each([
  ['../../etc/x:y', 'x_y'],
  [String.raw`C:\a\b.txt`, 'b.txt'],
  ['...', 'download'],
  ['.bashrc', 'bashrc'],
  ['a.tar.gz', 'a.tar.gz'],
  [`${'ä'.repeat(150)}.pdf`, `${'ä'.repeat(98)}.pdf`],
  [`a.${'b'.repeat(300)}`, `a.${'b'.repeat(198)}`],
])('a file that a page calls %j gets the name %j', (suggested, name) =>
  expect(basename(uniqueDownloadPath('/none', suggested, new ReservedPaths()))).toBe(name),
)

// An account's id is cut to 12 characters, as in "0123456789-a", while one that begins with
// "_unresolved-" is kept whole.
test.each([
  ['/home/ann/.brisel', 'Brisel browser'],
  ['/home/ann/.brisel/accounts/0123456789-abcdef', 'Brisel browser 0123456789-a'],
  ['/home/ann/.brisel/accounts/_unresolved-0a1b2c3d', 'Brisel browser _unresolved-0a1b2c3d'],
])('the account of %s saves in %s', (account, folder) =>
  expect(basename(accountDownloadsFolder('/d', account))).toBe(folder),
)
