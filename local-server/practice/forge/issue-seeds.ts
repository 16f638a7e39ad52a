import type { Issue } from './records'
import { WEB } from './web'

const BEGUN = '2026-11-02T08:00:00.000Z'

const bakery = 'nordlicht/practice-bakery'

/** The page knows its links by this domain. */
const LINEAR = 'https://linear.app/nordlicht/issue'

const DOZEN = `Twelve rolls should cost twelve times one. At the counter they cost eleven times one:
the free roll comes too early.

\`npm test\` shows it.`

/** Work that waits on the practice GitHub and Linear, for who has nothing at hand. */
export const issueSeeds: readonly Issue[] = [
  {
    id: `${WEB}/${bakery}/issues/1`,
    provider: 'github',
    external_id: 'practice-bakery#1',
    title: 'The twelfth roll is free, not the thirteenth',
    body: DOZEN,
    state: 'open',
    author: 'aino',
    isMine: true,
    comments: [
      {
        id: '1',
        author: 'mira',
        body: 'A customer was glad about it on Saturday. We weren’t.',
        url: `${WEB}/${bakery}/issues/1#comment-1`,
        created_at: '2026-11-03T07:30:00.000Z',
      },
    ],
    updated_at: '2026-11-03T07:30:00.000Z',
  },
  {
    id: `${WEB}/${bakery}/issues/2`,
    provider: 'github',
    external_id: 'practice-bakery#2',
    title: 'Say what is wrong when somebody orders a bread that we don’t bake',
    body: 'The total is “NaN” then. An error that names the bread would help.',
    state: 'open',
    author: 'mira',
    isMine: false,
    comments: [],
    updated_at: BEGUN,
  },
  {
    id: `${LINEAR}/BAK-12`,
    provider: 'linear',
    external_id: 'BAK-12',
    title: 'Write down how orders are added up',
    body: 'New colleagues ask every time. A page in the repository is enough.',
    state: 'Todo',
    author: 'mira',
    isMine: true,
    comments: [],
    updated_at: BEGUN,
  },
  {
    id: `${LINEAR}/BAK-15`,
    provider: 'linear',
    external_id: 'BAK-15',
    title: 'Half breads',
    body: 'Many take half a rye bread. They pay half, rounded up to ten cents.',
    state: 'Backlog',
    author: 'aino',
    isMine: false,
    comments: [],
    updated_at: BEGUN,
  },
]
