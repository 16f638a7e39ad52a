/*
 * Renders the settings dialog and a dialog with one field into the same page, and offers
 * measure(), which answers with opening and key times in milliseconds for both. DIALOGS gives the
 * two a common switch, so the same code drives either. The lookups by '.modal' do not tell the
 * dialogs apart, so one has to be gone before the next is opened.
 */
import { useState } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/lib/i18n/english'
import { createStore, useStore } from '../../../renderer/lib/store'
import { Input, Modal, ModalBody, ModalHeader } from '../../../renderer/ui'
import { PROVIDER_DEFAULTS } from '../../../renderer/brisel/lib/settings/settings-model'
import { changeSettings } from '../../../renderer/brisel/state/data/settings'
import { settingsPlace } from '../../../renderer/brisel/state/settings-dialog'
import { isServerOnline } from '../../../renderer/brisel/state/store/server'
import { SettingsDialog } from '../../../renderer/brisel/views/settings/SettingsDialog'
import { valueAt } from '../tools/tasks'

const ROUNDS = 15

// Whatever the settings ask of the server stays open.
window.fetch = () => new Promise(() => {})
isServerOnline.set(true)
changeSettings({
  ...PROVIDER_DEFAULTS,
  maxToolRounds: '250',
  maxContinuations: '10',
  providers: ['anthropic', 'openai', 'gemini'].map((type) => ({
    type,
    apiKey: '***',
    isDefault: type === 'anthropic',
  })),
  providerStatus: { anthropic: 'fail', openai: 'fail', gemini: 'ok' },
  recommendedModels: {
    anthropic: Array.from({ length: 20 }, (_, at) => `model-${at}`),
  },
})

const isBareOpen = createStore(false)

/** A dialog of the kit with one field. */
function BareDialog() {
  const isOpen = useStore(isBareOpen)
  const [text, setText] = useState('')
  return (
    <Modal open={isOpen} size="lg" height="min(820px, 88vh)" onClose={() => isBareOpen.set(false)}>
      <ModalHeader title="Bare" onClose={() => isBareOpen.set(false)} />
      <ModalBody>
        <Input type="password" aria-label="Key" value={text} onChange={setText} />
      </ModalBody>
    </Modal>
  )
}

createRoot(document.body.appendChild(document.createElement('div'))).render(
  <>
    <SettingsDialog />
    <BareDialog />
  </>,
)

const DIALOGS = {
  settings: (isOpen: boolean) => settingsPlace.set(isOpen ? { section: 'agent' } : null),
  bare: isBareOpen.set,
}
type DialogName = keyof typeof DIALOGS

const frame = () => new Promise(requestAnimationFrame)
/**
 * Asks at once and then once a frame, so a condition that already holds costs no frame.
 */
const until = async (isSo: () => boolean) => {
  while (!isSo()) await frame()
}
const field = () => document.querySelector<HTMLInputElement>('.modal input[type=password]')

/** From the press to the picture after the one with the dialog: what a person waits. */
async function openingMs(name: DialogName): Promise<number> {
  // Starting from a frame callback gives the rounds the same place within a frame.
  await frame()
  const start = performance.now()
  flushSync(() => DIALOGS[name](true))
  await until(() => field() !== null)
  // A frame callback runs before its picture is drawn; the second one tells that the picture of
  // the first is done.
  await frame()
  await frame()
  const ms = performance.now() - start
  DIALOGS[name](false)
  // Without this wait the next round would find the old field and stop its clock too early.
  await until(() => document.querySelector('.modal') === null)
  return ms
}

/**
 * Types into whatever has the focus. flushSync has React finish its update, and reading the
 * rectangle forces the layout, so both are in the time while painting is not.
 */
function keyMs(key: string): number {
  const start = performance.now()
  flushSync(() => document.execCommand('insertText', false, key))
  document.body.getBoundingClientRect()
  return performance.now() - start
}

async function typingMs(name: DialogName): Promise<number> {
  DIALOGS[name](true)
  await until(() => field() !== null)
  for (let frames = 0; frames < 10; frames += 1) await frame()
  field()?.focus()
  // Thirty keys, the digits 0 to 9 three times over, with no frame between them; 29 times remain
  // without the first.
  const times = Array.from({ length: ROUNDS * 2 }, (_, at) => keyMs(`${at % 10}`))
  DIALOGS[name](false)
  await until(() => document.querySelector('.modal') === null)
  // The first key tells the save bar that there is something to save.
  return valueAt(0.5, times.slice(1))
}

async function openingOf(name: DialogName): Promise<number> {
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round += 1) times.push(await openingMs(name))
  return valueAt(0.5, times)
}

Object.assign(window, {
  async measure() {
    // The first opening loads what the others find.
    await openingMs('settings')
    // The awaits run in the order written, so the measurements never overlap.
    return {
      opening: { settings: await openingOf('settings'), bare: await openingOf('bare') },
      key: { settings: await typingMs('settings'), bare: await typingMs('bare') },
    }
  },
})
