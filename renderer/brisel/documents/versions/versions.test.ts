import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DocRecord } from '../../../../shared/documents/document'
import { createBlock } from '../../../../shared/documents/new-block'
import { fetchDocHistory, fetchDocVersion, restoreDocVersion } from '../api/history-api'
import { changedBlockIds, neighbourVersion } from './changed-blocks'
import { DocHistory } from './doc-history'
import {
  groupVersionsByDay,
  versionAge,
  versionDayLabel,
  versionSummary,
  versionTitle,
} from './labels'
import '../../../lib/i18n/english'

vi.mock('../api/history-api')

const now = new Date(2026, 7, 12, 0, 10)
const ago = (days: number, hours = 0, minutes = 0): string =>
  new Date(2026, 7, 12 - days, -hours, 10 - minutes).toISOString()
const version = (rev: number, at: string) => ({ rev, at, by: 'user' })

describe('a version', () => {
  test.each([
    ['yesterday at ten to midnight', ago(0, 0, 20), 'Yesterday', '20 min ago'],
    ['a moment ahead', ago(0, 0, -1), 'Today', 'just now'],
    ['three days ago', ago(3), 'Sunday', expect.stringMatching(/^Sunday at 12:10/)],
    [
      'eight days ago',
      ago(8),
      expect.stringMatching(/^Aug 4$/),
      expect.stringMatching(/^Aug 4 at/),
    ],
    ['last year', ago(400), expect.stringContaining('2025'), expect.stringContaining('2025')],
  ])('%s', (_, at, day, age) => {
    expect([versionDayLabel(at, now), versionAge(at, now)]).toEqual([day, age])
  })

  test('says what it was, and what it brought back', () => {
    expect(versionSummary(version(1, ago(0)), now)).toBe('Earlier changes')
    const restored = { ...version(2, ago(0)), restoredFrom: ago(0) }
    expect(versionSummary(restored, now)).toMatch(/^Restored the version from 12:10\sAM$/)
    expect(versionTitle(ago(1), now)).toMatch(/^Yesterday, 12:10\sAM$/)
  })
})

test('versions stand by their days, and have neighbours', () => {
  const versions = [
    version(9, ago(0)),
    version(7, ago(1)),
    version(4, ago(1, 1)),
    version(2, ago(2)),
  ]
  expect(groupVersionsByDay(versions, now).map((group) => group.versions.length)).toEqual([1, 1, 2])
  expect(neighbourVersion(versions, 7, 'older')?.rev).toBe(4)
  expect(neighbourVersion(versions, 9, 'newer')).toBeUndefined()
  expect(neighbourVersion(versions, 2, 'older')).toBeUndefined()
})

const docOf = (...texts: readonly string[]): DocRecord => ({
  title: 'Notes',
  rev: 3,
  tabs: [
    {
      id: 't',
      title: 'Notes',
      blocks: texts.map((text, at) => createBlock('paragraph', { id: `b${at}`, text })),
    },
  ],
})

test('a block changed when it says something else, or is gone', () => {
  const current = docOf('same', 'new')
  const byAgent = current.tabs.map((tab) => ({
    ...tab,
    blocks: tab.blocks.map((block) => ({ ...block, by: 'agent' })),
  }))
  expect([...changedBlockIds(docOf('same', 'old', 'gone'), { ...current, tabs: byAgent })]).toEqual(
    ['b1', 'b2'],
  )
})

describe('the history of a document', () => {
  beforeEach(() => vi.useFakeTimers())
  afterEach(() => vi.useRealTimers())

  function open() {
    const failures: string[] = []
    const saved = vi.fn(() => Promise.resolve())
    const reload = vi.fn(() => Promise.resolve())
    const history = new DocHistory({
      project: null,
      id: 'd',
      saved,
      reload,
      onError: (reason) => failures.push(reason),
    })
    return { history, failures, saved, reload }
  }

  test('shows the version that was asked for last', async () => {
    const answers: ((doc: DocRecord) => void)[] = []
    vi.mocked(fetchDocVersion).mockImplementation(() => new Promise((done) => answers.push(done)))
    const { history } = open()
    const opened = [history.open(version(1, ago(2))), history.open(version(2, ago(1)))]
    answers[1]?.(docOf('second'))
    answers[0]?.(docOf('first'))
    await Promise.all(opened)
    expect(history.state.get().preview?.entry.rev).toBe(2)
  })

  test('brings a version back once what was typed is saved, and takes that back in time', async () => {
    vi.mocked(fetchDocVersion).mockResolvedValue(docOf('old'))
    vi.mocked(restoreDocVersion).mockResolvedValue(8)
    const { history, saved, reload } = open()
    await history.open(version(5, ago(1)))
    history.askToRestore()
    await Promise.all([history.restore(), history.restore()])
    expect(vi.mocked(restoreDocVersion).mock.calls).toEqual([[null, 'd', 5]])
    expect(saved.mock.invocationCallOrder[0]).toBeLessThan(
      vi.mocked(restoreDocVersion).mock.invocationCallOrder[0] ?? 0,
    )
    expect(reload).toHaveBeenCalledOnce()
    expect(history.state.get()).toMatchObject({ preview: null, confirming: false })

    vi.mocked(restoreDocVersion).mockRejectedValueOnce(new Error('No.'))
    vi.advanceTimersByTime(19_000)
    await history.undo()
    vi.advanceTimersByTime(19_000)
    expect(history.state.get().restored?.replacedRev).toBe(8)
    await history.undo()
    expect(vi.mocked(restoreDocVersion)).toHaveBeenLastCalledWith(null, 'd', 8)
    expect(history.state.get().restored).toBeNull()
  })

  test('keeps what is shown when something fails', async () => {
    const { history, failures } = open()
    vi.mocked(fetchDocHistory).mockRejectedValue(new Error())
    await history.load()
    vi.mocked(fetchDocVersion)
      .mockResolvedValueOnce(docOf('old'))
      .mockRejectedValueOnce(new Error())
    await history.open(version(5, ago(1)))
    await history.open(version(4, ago(2)))
    vi.mocked(restoreDocVersion).mockRejectedValue(new Error('The disk is full.'))
    await history.restore()
    expect(history.state.get()).toMatchObject({ list: 'failed', preview: { entry: { rev: 5 } } })
    expect(failures).toEqual(['Could not open that version', 'The disk is full.'])
  })
})
