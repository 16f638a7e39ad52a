/*
 * Tests the branding editor through its visible fields and buttons, with a stubbed fetch in place
 * of the server. Before each test the stored branding is reset to the greeting 'Moin' and the
 * editor is rendered. A test then sets answer, edits, saves, and looks at the bodies collected in
 * sent, the fields and the look of the window.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { look } from '../../../../lib/look/look'
import { parseOrgBranding } from '../../../../lib/look/org-branding'
import { orgBranding } from '../../../state/data/branding'
import { BrandingEditor } from './BrandingEditor'

// Elsewhere than on the desktop, an organisation's page alone has a look to save.
vi.hoisted(() => vi.stubGlobal('vekkotron', {}))

/**
 * Has the shape of a server's reply, and serves both as the starting state and as the answer to a
 * save.
 */
const branding = (appearance: object) => ({
  enabled: true,
  can_edit: true,
  org_name: 'Nordlicht',
  appearance,
})

const sent: unknown[] = []
let answer: () => Promise<Response>

beforeEach(() => {
  // Emptied in place, since the stub and the tests share this one array.
  sent.length = 0
  vi.stubGlobal('fetch', (_url: string, { body }: RequestInit = {}) => {
    // What merely asks may come late, from something that was on the page before.
    if (typeof body === 'string') sent.push(JSON.parse(body))
    // Looked up at the time of the call, so a test can set its answer after the editor has been
    // rendered.
    return answer()
  })
  orgBranding.set(parseOrgBranding(branding({ greeting: 'Moin' })))
  render(<BrandingEditor />)
})
afterEach(() => {
  cleanup()
})

const greeting = () => screen.getByLabelText('Organization greeting')
const save = () => userEvent.click(screen.getByRole('button', { name: 'Save branding' }))

test('the window wears what is edited, and what is edited during a save stays to be saved', async () => {
  // Keeps the save waiting. The real resolve replaces this empty function only when fetch is
  // called, which is why the test waits for the sent body before it calls finish.
  let finish = (_response: Response) => {}
  answer = () => new Promise((resolve) => (finish = resolve))
  await userEvent.type(greeting(), '!')
  expect(look.get().greeting).toBe('Moin!')
  await save()
  await waitFor(() => expect(sent).toEqual([{ greeting: 'Moin!' }]))
  await userEvent.type(greeting(), '!')
  // The reply knows one exclamation mark, the field has two by now. The later one must survive the
  // reply, and the Cancel button shows that it still counts as unsaved.
  await act(async () => finish(Response.json(branding({ greeting: 'Moin!' }))))
  expect(greeting()).toHaveProperty('value', 'Moin!!')
  await screen.findByRole('button', { name: 'Cancel' })

  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  // Cancel goes back to what was last saved, 'Moin!', and not to the 'Moin' that the test began
  // with.
  expect(look.get().greeting).toBe('Moin!')
})

// A 403 shows the server's own detail, or a general sentence if there is none. The detail of a 500
// is not shown. The typed text stays in the field each time.
test.each([
  [403, { detail: 'Ask Mira.' }, 'Ask Mira.'],
  [403, {}, 'Only an organization admin can change the branding.'],
  [500, { detail: 'Traceback' }, "Couldn't save the branding. Try again."],
])('a save that fails with %i and %j', async (status, body, words) => {
  answer = async () => Response.json(body, { status })
  await userEvent.type(greeting(), '!')
  await save()
  await screen.findByText(words)
  expect(greeting()).toHaveProperty('value', 'Moin!')
})

test('guidelines that another admin wrote meanwhile stay', async () => {
  const theirs = branding({ guidelines: 'Write short sentences.' })
  answer = async () => Response.json(theirs)
  await userEvent.type(screen.getByLabelText('Brand guidelines for Vekko'), 'Say "bread".')
  await save()
  await waitFor(() => expect(sent).toHaveLength(1))
  // The editor started without guidelines, so their text can only have come from the server's
  // answer. The one body sent must hold both texts, theirs first; [^]* also spans line breaks.
  expect(sent).toEqual([
    { guidelines: expect.stringMatching(/Write short sentences\.[^]*Say "bread"\./) },
  ])
})

test('guidelines that nobody saved are there again, until they are given up', async () => {
  const guidelines = () => screen.getByLabelText('Brand guidelines for Vekko')
  await userEvent.type(guidelines(), 'Say "bread".')
  // Unmounting alone doesn't discard the draft, because it is kept outside the component. Only
  // Cancel makes the next editor start empty.
  cleanup()
  render(<BrandingEditor />)
  expect(guidelines()).toHaveProperty('value', 'Say "bread".')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  cleanup()
  render(<BrandingEditor />)
  expect(guidelines()).toHaveProperty('value', '')
})

test('a title of its own can not be blank', async () => {
  answer = async () => Response.json({})
  await userEvent.click(screen.getByRole('radio', { name: 'Custom' }))
  const title = screen.getByLabelText('Custom sidebar title')
  // The custom title starts out as the organisation's name.
  expect(title).toHaveProperty('value', 'Nordlicht')
  await userEvent.clear(title)
  screen.getByText('Enter a sidebar title, or choose Company name or None.')
  await save()
  // The save button was pressed all the same, and no body went out.
  expect(sent).toEqual([])
})
