import { afterEach, expect, test, vi } from 'vitest'
import '../../../lib/i18n/english'
import { connectToasts } from '../../state/store/toasts'
import { createProjectFrom, FolderUnsupported, type ProjectDraft } from './create-project'

/** What the server answers, by the end of the address. */
function serve(answers: Readonly<Record<string, () => Response>>) {
  const asked: string[] = []
  vi.stubGlobal('fetch', async (input: RequestInfo | URL, init?: RequestInit) => {
    const { pathname } = new URL(input instanceof Request ? input.url : input, 'http://localhost')
    const end = Object.keys(answers).find((one) => pathname.endsWith(one))
    asked.push(`${init?.method ?? 'GET'} ${end}`)
    return end ? (answers[end]?.() ?? Response.error()) : Response.json({})
  })
  return asked
}
const told: string[] = []
connectToasts({
  add: ({ title, description }) => {
    told.push([title, description].filter((text) => typeof text === 'string').join(' '))
    return ''
  },
  close: () => {},
})
afterEach(() => {
  vi.unstubAllGlobals()
  told.length = 0
})

const draft = (more: Partial<ProjectDraft>): ProjectDraft => ({
  name: ' Bakery ',
  instructions: '',
  folder: '',
  files: [],
  ...more,
})
const files = [new File(['a'], 'a.txt'), new File(['b'], 'b.txt')]
const made = () => Response.json({ id: '1', name: 'Bakery' })

test('a project is there although its instructions could not be written, which is told', async () => {
  const asked = serve({
    '/projects/': made,
    '/vekko.md': () => new Response('', { status: 500 }),
  })
  await expect(createProjectFrom(draft({ instructions: 'Grams.' }))).resolves.toMatchObject({
    name: 'Bakery',
  })
  expect(asked).toEqual(['POST /projects/', 'GET /vekko.md'])
  expect(told.join()).toMatch(/its instructions weren't saved/)
  await createProjectFrom(draft({ instructions: ' \n ' }))
  expect(asked).toHaveLength(3)
})

test('instructions that the server has are kept nowhere else, whatever it names the project', async () => {
  serve({
    '/projects/': () => Response.json({ id: '1', name: 'Bakery 2' }),
    '/vekko.md': () => Response.json({ content: '' }),
  })
  localStorage.clear()
  await createProjectFrom(draft({ instructions: 'Grams.' }))
  expect(JSON.stringify(localStorage)).not.toContain('Grams.')
})

test('a server that takes no folders says so, and made a project all the same', async () => {
  serve({ '/projects/': made })
  await expect(createProjectFrom(draft({ folder: '/home/me/bakery' }))).rejects.toThrow(
    FolderUnsupported,
  )
})

test.each([
  [
    'some are left out',
    () =>
      Response.json({
        results: [
          { name: 'a.txt', ok: false },
          { name: 'b.txt', ok: true },
        ],
      }),
    /not all of its files uploaded\. Files not uploaded: a\.txt\./,
  ],
  [
    'they are refused',
    () => Response.json({ detail: 'Too much.' }, { status: 413 }),
    /its files didn't upload\./,
  ],
  ['nobody knows', () => Response.error(), /Check its files before trying the upload again\.$/],
])('files that did not arrive are told of, when %s', async (_, answer, expected) => {
  serve({ '/projects/': made, '/upload': answer })
  await createProjectFrom(draft({ files }))
  expect(told.join()).toMatch(expected)
})
