import { afterEach, describe, expect, test, vi } from 'vitest'
import { codingApi } from '../../api/coding/client'
import { pickFallbackModel } from '../../lib/models/pick-fallback-model'
import { checkTaskFolders } from './draft/check-task-folders'
import { USUAL_SETUP, validateBranchName } from './drawer/repository-setup'
import { chooseWorkspaceMode } from './pickers/workspace-modes'
import { workItemAge } from './sources/work-item-age'

// Gives codingApi its real method back, so a spy set in one test does not answer in the next.
afterEach(() => vi.restoreAllMocks())

// The rows expect, in turn: a model of the same family, the preferred model, 'fable' though 'zeta'
// is listed first, and an empty string when nothing is enabled.
test.each([
  ['gpt-5.6-sol', ['gpt', 'fable'], undefined, 'gpt'],
  ['gpt', ['fable', 'opus'], 'opus', 'opus'],
  ['mine', ['zeta', 'fable'], undefined, 'fable'],
  ['gpt', [], undefined, ''],
])(
  'in place of %s out of %j comes, with %s preferred, %s',
  (current, enabled, preferred, picked) => {
    expect(pickFallbackModel(current, enabled, preferred)).toBe(picked)
  },
)

// An empty name passes. The pair of 255 and 256 letters pins the length limit from both sides.
test.each([
  ['', true],
  ['feat/repo-status', true],
  ['a'.repeat(255), true],
  ['a'.repeat(256), false],
  ['HEAD', false],
  ['-x', false],
  ['a b', false],
  ['a..b', false],
  ['a@{b', false],
  ['a/.b', false],
  ['a.lock/b', false],
  ['a//b', false],
  ['a.', false],
])('git takes the branch %s: %s', (name, isTaken) => {
  // validateBranchName answers with a problem in words, so an empty answer means the name is
  // accepted.
  expect(validateBranchName(name) === '').toBe(isTaken)
})

describe('a task works', () => {
  // Both have 'worktree' as default, so a result of 'in_place' can only come from a wish.
  const both = { supported: ['in_place', 'worktree'], default: 'worktree' }
  const copy = { supported: ['worktree'], default: 'worktree' }
  test.each([
    ['where the person says', both, { explicit: 'in_place' }, 'in_place'],
    [
      'as the project says',
      both,
      { projectDefault: 'worktree', remembered: 'in_place' },
      'worktree',
    ],
    [
      'as the server says',
      copy,
      { projectDefault: 'in_place', remembered: 'worktree' },
      'worktree',
    ],
    ['as the last one did', both, { remembered: 'in_place' }, 'in_place'],
    ['in a copy where nothing else can be had', copy, { remembered: 'in_place' }, 'worktree'],
  ] as const)('%s', (_, options, wishes, mode) => {
    // Each row names just the wishes it is about; these fill in the rest.
    const none = { explicit: null, projectDefault: undefined, remembered: null }
    expect(chooseWorkspaceMode(options, { ...none, ...wishes })).toBe(mode)
  })
})

describe('the folders of a task', () => {
  // Builds a check that passes, and each test overrides the one field it is about.
  const check = (fields: object = {}) => ({
    folder: { id: 'a', name: 'ferry', path: '/ferry', base_branch: 'main' },
    inspection: { path: '/ferry', exists: true, is_directory: true, is_git: true, dirty: false },
    base_branch_available: true,
    ...fields,
  })
  // Asks for 'next' as the base of folder 'a', a branch the mocked repository below does not have.
  const setup = { ...USUAL_SETUP, base_branches: { a: 'next' } }

  test('are there, with the branches that it starts from', async () => {
    const branches = vi.spyOn(codingApi, 'repositoryBranches').mockResolvedValue(['main'])
    expect(await checkTaskFolders('p', [check()], null, 'worktree')).toBe('')
    // With no setup, base_branch_available is enough, and the branches are not fetched.
    expect(branches).not.toHaveBeenCalled()
    expect(await checkTaskFolders('p', [check()], setup, 'worktree')).toMatch(
      /next.*repository setup/,
    )
    const lost = [check({ base_branch_available: false })]
    expect(await checkTaskFolders('p', lost, null, 'worktree')).toMatch(/main.*Project settings/)
    // The same missing base branch is no problem in place, where the folder is used as it stands.
    expect(await checkTaskFolders('p', lost, null, 'in_place')).toBe('')
  })

  test('are missed first of all', async () => {
    // The spread keeps the other inspection fields, so existence is the one difference from the
    // folder that passes.
    const gone = check({ inspection: { ...check().inspection, exists: false } })
    expect(await checkTaskFolders('p', [check(), gone], setup, 'in_place')).toContain('ferry')
  })
})

test('the age of a work item is rounded down, and old ones have a date', () => {
  // Written without a zone, so it is read as local time, the same zone in which the date 'Mar 1'
  // is later formatted.
  const now = Date.parse('2027-03-31T12:00:00')
  const ago = (hours: number) => workItemAge(new Date(now - hours * 3_600_000).toISOString(), now)
  // A time 5 hours ahead counts as now. 23.98 hours stay 23, and 719 hours are 29.96 days, so 29.
  // At 720 hours, 30 full days, the date takes over.
  expect([-5, 0.9, 23.98, 24, 719, 720].map(ago)).toEqual([
    'Just now',
    'Just now',
    '23 hours ago',
    '1 day ago',
    '29 days ago',
    'Mar 1',
  ])
  expect(workItemAge('soon')).toBe('')
})
