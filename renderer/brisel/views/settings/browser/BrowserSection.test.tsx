import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import { PROVIDER_DEFAULTS } from '../../../lib/settings/settings-model'
import { changeSettings } from '../../../state/data/settings'
import { draftedSettings, dropDraft } from '../draft/settings-draft'
import { BrowserSection } from './BrowserSection'

function show(status: object, settings: object = {}, passes = false) {
  vi.stubGlobal('fetch', async (url: string) =>
    Response.json(url.endsWith('/browse/status') ? status : { ok: passes, ms: 3 }),
  )
  changeSettings({ ...PROVIDER_DEFAULTS, browserEnabled: false, ...settings })
  render(<BrowserSection />)
}
afterEach(() => {
  cleanup()
  dropDraft()
  vi.unstubAllGlobals()
})

const toggle = () => screen.findByRole('switch', { name: 'Browser mode' })
const isOn = async () => (await toggle()).getAttribute('aria-checked')
const WITHOUT_DECIDER = { available: true, decisions_model: null }
const STORED = { decisionModelUrl: 'https://decide.example', decisionModelApiKey: '***' }

test('the browser is turned on once its decision model has answered', async () => {
  show({ ...WITHOUT_DECIDER, can_set_decisions_model: true }, STORED, true)
  await userEvent.click(await toggle())
  expect(draftedSettings.get()['browserEnabled']).toBe(false)
  await userEvent.click(screen.getByRole('button', { name: 'Test and turn on' }))
  await vi.waitFor(async () => expect(await isOn()).toBe('true'))
  await screen.findByText('Approve browser steps')
})

test('a decision model that is gone turns the browser off, whatever the settings say', async () => {
  show({ ...WITHOUT_DECIDER, can_set_decisions_model: true }, { browserEnabled: true })
  expect(await isOn()).toBe('false')
  screen.getByText(/^Off: there's no decision model anymore/)
  screen.getByRole('button', { name: 'Test and turn on' })
  expect(screen.queryByText('Approve browser steps')).toBeNull()
})

test('who may not set one up is sent to somebody who may', async () => {
  show(WITHOUT_DECIDER)
  expect((await toggle()).getAttribute('aria-disabled') ?? 'true').toBe('true')
  await screen.findByText('Ask your admin to set up a decision model to use the browser.')
})
