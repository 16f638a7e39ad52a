/*
 * Drives the settings dialog as a person would, against a stubbed fetch, and checks what is sent,
 * when, and where the focus goes. The stub records each request before it answers, and the tests
 * read the saves back from that record. They steer the answers through two variables, the verdict
 * on a key and the function that answers a save, which are reset before each test along with the
 * record and the stores.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SAVE_NOW_EVENT } from '../../../../shared/web-page/page-storage'
import { PROVIDER_DEFAULTS } from '../../lib/settings/settings-model'
import { changeSettings, settings } from '../../state/data/settings'
import { openSettings, settingsPlace } from '../../state/settings-dialog'
import { isServerOnline } from '../../state/store/server'
import { SettingsDialog } from './SettingsDialog'

interface Call {
  readonly method: string
  readonly path: string
  readonly body: { readonly values?: Readonly<Record<string, string>> }
}

/** What the server was asked, and what it says of the keys that it is given. */
const calls: Call[] = []
let verdict: 'ok' | 'fail' = 'ok'
/**
 * A function and not a fixed response: a body can be read just once, so each save needs a new one,
 * and a test can hold the answer back.
 */
let saves: () => Promise<Response>

const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

function answer(path: string, method: string): Response | Promise<Response> {
  // Comes first, so every PUT is answered by saves, whatever its path.
  if (method === 'PUT') return saves()
  if (path.endsWith('/validate')) return json({ configReady: true, configError: '' })
  if (path.endsWith('/test-providers')) return json({ providerStatus: { anthropic: verdict } })
  if (path.endsWith('/settings/')) {
    // Replays the recorded bodies in order, the later value winning, so the stub remembers saved
    // keys without a state of its own. After "a" and then an empty text, is_set is false. The key
    // itself is never sent back.
    const values = Object.assign({}, ...calls.map(({ body }) => body.values ?? {}))
    const hasKey = Boolean(values['anthropic_api_key'])
    return json([{ key: 'anthropic_api_key', value: '', is_set: hasKey, is_sensitive: true }])
  }
  return json({})
}

beforeEach(() => {
  // Emptied in place, because the stub and the helpers all hold this same array.
  calls.length = 0
  verdict = 'ok'
  saves = async () => json({})
  vi.stubGlobal('fetch', async (url: string, request: RequestInit = {}) => {
    const { method = 'GET', body } = request
    // The base makes relative URLs parse, and pathname drops any query, so the matching by ending
    // works.
    const path = new URL(url, 'http://server').pathname
    // Recorded before answering, so the answer can already take this request into account.
    calls.push({ method, path, body: typeof body === 'string' ? JSON.parse(body) : {} })
    return answer(path, method)
  })
  // The DOM of the tests lays nothing out.
  Element.prototype.scrollIntoView = () => undefined
  isServerOnline.set(true)
  // Each test starts with a stored Anthropic key that was refused, shown as a mask.
  changeSettings({
    ...PROVIDER_DEFAULTS,
    providerStatus: { anthropic: 'fail' },
    providers: [{ type: 'anthropic', apiKey: '***', isDefault: true }],
  })
})
afterEach(() => {
  // Unmounts first, so no dialog is left to react when the place is cleared.
  cleanup()
  settingsPlace.set(null)
  vi.unstubAllGlobals()
})

const KEY = 'Anthropic API key'
/**
 * One entry per PUT, undefined where the name is missing. Comparing with ['Hello'] therefore also
 * proves that there was exactly one save, and with [] that there was none.
 */
const written = (name: string) =>
  calls.filter(({ method }) => method === 'PUT').map(({ body }) => body.values?.[name])

function open(...place: Parameters<typeof openSettings>) {
  render(<SettingsDialog />)
  // The dialog is mounted closed and opened through the store, as in the app; act lets the
  // rendering settle before the test goes on.
  act(() => openSettings(...place))
}

test('a refused key is mended where it was asked for, and whoever waited hears of it', async () => {
  const mended = vi.fn()
  verdict = 'fail'
  open('agent', 'anthropic', mended)
  const field = await screen.findByLabelText(KEY)
  await vi.waitFor(() => expect(document.activeElement).toBe(field))
  await userEvent.type(field, 'still wrong{Enter}')
  // Waits for the save to end, as otherwise the next check could pass merely because it came too
  // early.
  await vi.waitFor(() => expect(screen.queryByText('Saving…')).toBeNull())
  expect(mended).not.toHaveBeenCalled()
  // It did not go for a moment, and take the focus with it.
  expect(screen.getByLabelText(KEY)).toBe(field)
  expect(document.activeElement).toBe(field)

  verdict = 'ok'
  // Types into whatever has the focus, without clicking the field first, so it works only if the
  // focus stayed. The last check expects exactly "right", which means the refused text was
  // replaced and not added to.
  await userEvent.keyboard('right{Enter}')
  await vi.waitFor(() => expect(mended).toHaveBeenCalledOnce())
  expect(settingsPlace.get()).toBeNull()
  expect(written('anthropic_api_key').at(-1)).toBe('right')
})

test('what is typed during a save stays, and a failed save says why', async () => {
  verdict = 'fail'
  // Does nothing until a save begins and puts its resolve here. The test must therefore see the
  // PUT before it calls finish, or the save would hang.
  let finish = (_response: Response) => {}
  saves = () => new Promise((resolve) => (finish = resolve))
  open()
  await userEvent.type(await screen.findByLabelText(KEY), 'a')
  await userEvent.click(screen.getByRole('button', { name: 'Save settings' }))
  await vi.waitFor(() => expect(written('anthropic_api_key')).toEqual(['a']))
  // Typed while the first save is still open; the answer that follows must not reset the field to
  // "a".
  await userEvent.type(screen.getByLabelText(KEY), 'b')
  await act(async () => finish(json({})))
  const button = await screen.findByRole('button', { name: 'Save settings' })
  expect(screen.getByLabelText<HTMLInputElement>(KEY).value).toBe('ab')

  saves = async () => json({ detail: 'The disk is full.' }, 507)
  await userEvent.click(button)
  expect(await screen.findByText('Failed to save settings: The disk is full.')).toBeTruthy()
  expect(screen.getByLabelText<HTMLInputElement>(KEY).value).toBe('ab')
  // What failed to save stays in the field but must not reach the settings store.
  expect(settings.get()['anthropicApiKey']).not.toContain('ab')
})

test('a text that saves itself is sent once, also when the dialog closes before', async () => {
  open('appearance')
  await userEvent.type(await screen.findByLabelText('Greeting text'), 'Hello')
  // Typing alone sends nothing yet, so the save seen below comes from closing the dialog.
  expect(written('greeting')).toEqual([])
  await userEvent.keyboard('{Escape}')
  await vi.waitFor(() => expect(written('greeting')).toEqual(['Hello']))
})

test('a text that saves itself is saved before the app ends', async () => {
  open('appearance')
  await userEvent.type(await screen.findByLabelText('Greeting text'), 'Hello')
  // Listeners add their promises to this array during the dispatch, which is synchronous, so it is
  // filled before Promise.all reads it.
  const waits: Promise<unknown>[] = []
  await act(async () => {
    dispatchEvent(new CustomEvent(SAVE_NOW_EVENT, { detail: waits }))
    await Promise.all(waits)
  })
  // Checked without waiting: the save must have been sent by the time those promises are settled.
  expect(written('greeting')).toEqual(['Hello'])
})

test('whoever adds a provider can type at once, and nothing is saved before it has a name', async () => {
  open()
  await userEvent.click(await screen.findByRole('button', { name: 'Add provider' }))
  await userEvent.click(screen.getByRole('button', { name: 'OpenAI-compatible' }))
  const name = screen.getByLabelText('Custom provider name')
  await vi.waitFor(() => expect(document.activeElement).toBe(name))

  await userEvent.type(screen.getByLabelText('Base URL'), 'http://localhost:11434/v1{Enter}')
  // Enter without a name saves nothing and leads back to the missing field, which is why the name
  // can be typed next without a click.
  expect(document.activeElement).toBe(name)
  expect(calls.filter(({ method }) => method === 'PUT')).toEqual([])

  await userEvent.keyboard('Ollama{Enter}')
  await vi.waitFor(() => expect(written('openai_base_url')).toEqual(['http://localhost:11434/v1']))
})
