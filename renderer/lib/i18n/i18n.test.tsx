/*
 * Tries the page's translations from the outside: choosing and storing a language, falling back to
 * English, writing figures, and the checking of keys by the compiler. Each test imports the index
 * module anew, because the language, the loaded texts and the count of switches live in module
 * variables. `addCatalogue` and `textIn` come from the import at the top, so they work on another
 * instance of the messages module than `i18n` does.
 */
import { act, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type * as I18n from './index'
import { addCatalogue, textIn } from './messages'

let i18n: typeof I18n

const systemLanguages = (...tags: string[]) =>
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(tags)

beforeEach(async () => {
  localStorage.clear()
  // Without the reset, the import below would answer with the module of the previous test, still
  // in the language which that test chose.
  vi.resetModules()
  systemLanguages('en-US')
  i18n = await import('./index')
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
})

test('a first start in a German system is German, and the server is told so', async () => {
  // Takes the place of the `en-US` from `beforeEach`. The languages are read when the wait begins,
  // not at import, so this is early enough.
  systemLanguages('de-CH', 'en')
  await i18n.waitForInitialLanguage()
  // A busy machine takes longer than the page waits.
  await vi.waitFor(() => expect(document.documentElement.lang).toBe('de'))
  expect(i18n.sharedTranslator('app')('common.cancel')).toBe('Abbrechen')
  expect(i18n.serverUiLocale()).toBe('de')
})

test('a component redraws in the language that is chosen, and follows the system again', async () => {
  systemLanguages('ja')
  const { useTexts, useLanguagePreference, setLanguagePreference } = i18n
  function Sample() {
    const t = useTexts('app')
    return (
      <p>
        {useLanguagePreference()}: {t('restartConfirm.title', { count: 1200 })}
      </p>
    )
  }
  render(<Sample />)
  expect(screen.getByText('system: Stop 1,200 running tasks and restart?')).toBeTruthy()
  await act(() => setLanguagePreference('fr'))
  // `\s` accepts whatever kind of blank French puts between the thousands.
  expect(screen.getByText(/^fr: Arrêter 1\s200 /)).toBeTruthy()
  expect(localStorage.getItem('brisel.language')).toBe('fr')
  // Going back to the system removes the stored entry instead of writing `system`, and the mocked
  // `ja` takes effect again.
  await act(() => setLanguagePreference('system'))
  expect(document.documentElement.lang).toBe('ja')
  expect(localStorage.getItem('brisel.language')).toBeNull()
})

test('figures are written as in the language that is chosen', async () => {
  // A function, so that the figures are written afresh after each switch.
  const written = () => [
    i18n.formatTenths(1234.5),
    i18n.formatDollars(0.5),
    i18n.formatList(['a', 'b']),
  ]
  expect(written()).toEqual(['1,234.5', '$0.50', 'a, b'])
  await i18n.setLanguagePreference('de')
  expect(written()).toEqual(['1.234,5', '0,50\u00a0$', 'a, b'])
  await i18n.setLanguagePreference('ja')
  expect(written()).toEqual(['1,234.5', '$0.50', 'a、b'])
})

test('a text that a language leaves empty on purpose is not said in English', async () => {
  await i18n.setLanguagePreference('ja')
  const t = i18n.sharedTranslator('library')
  // Keys that end in `.before` or `.after` are pieces around a name, so `textFrom` keeps an empty
  // one as it is.
  expect([t('connectorPicker.noMatch.before'), t('connectorPicker.noMatch.after')]).toEqual([
    '',
    expect.stringContaining('コネクタ'),
  ])
})

test('of two overlapping choices the later one holds', async () => {
  // Neither call is awaited before the other begins. The second raises the generation from 1 to 2,
  // so the first finds itself outdated when its texts are there, and answers with the current
  // language instead of German.
  const first = i18n.setLanguagePreference('de')
  const second = i18n.setLanguagePreference('en')
  expect(await second).toBe('en')
  expect(await first).toBe('en')
  expect(i18n.currentUiLocale()).toBe('en')
})

test('a language whose texts do not arrive leaves the page in English, until they do', async () => {
  let isOffline = true
  // `doMock` is not hoisted, so it can use `isOffline`. One failing file is enough to reject the
  // whole load, and `applyLocale` then turns to English.
  vi.doMock('../../../shared/i18n/locales/de/chat.json', async (load) => {
    if (isOffline) throw new Error('offline')
    return load()
  })
  expect(await i18n.setLanguagePreference('de')).toBe('en')
  // The preference is stored before the texts are loaded, so German stays chosen although the page
  // is in English.
  expect([document.documentElement.lang, i18n.readLanguagePreference()]).toEqual(['en', 'de'])
  isOffline = false
  expect(await i18n.setLanguagePreference('de')).toBe('de')
})

test('a text that comes with later screens is fetched by who needs it before', async () => {
  const { useTexts } = i18n
  function Sample() {
    return <p>{useTexts('projects')('newProjectModal.title')}</p>
  }
  const { container } = render(<Sample />)
  // The first drawing finds no text, gives an empty string and starts the import of the other
  // English texts. Their arrival raises the edition, which redraws the component.
  expect(container.textContent).toBe('')
  expect(await screen.findByText('Start a new project')).toBeTruthy()
})

test('a text that is not translated yet, or lacks a value, is shown as well as can be', () => {
  addCatalogue('en', 'app', { a: 'Cancel', b: 'Connect {name}' })
  addCatalogue('fr', 'app', { a: '' })
  // `a` is empty in French and comes from English, `b` keeps its placeholder for want of a name,
  // and `c` is in neither catalogue, so the key itself is shown.
  const shown = ['a', 'b', 'c'].map((key) => textIn('fr', 'app', key, {}))
  expect(shown).toEqual(['Cancel', 'Connect {name}', 'c'])
})

test('the pseudo-locale marks every text, and only development builds accept it', async () => {
  await i18n.setLanguagePreference('en-XA')
  expect(i18n.sharedTranslator('app')('disconnect.title', { name: 'Ab' })).toBe(
    '[Ḓīşƈǿƞƞḗƈŧ Ȧƀ? ~~~~~]',
  )
  expect([i18n.currentUiLocale(), i18n.serverUiLocale()]).toEqual(['en-XA', 'en'])
  // The stored `en-XA` is still there, but it is checked at each reading and no longer counts.
  vi.stubEnv('DEV', false)
  expect(i18n.readLanguagePreference()).toBe('system')
})

test('storage that refuses counts as no preference', async () => {
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(() => {
    throw new Error('denied')
  })
  expect(i18n.readLanguagePreference()).toBe('system')
})

test('the compiler refuses a misspelt key and a missing or misspelt argument', () => {
  const t = i18n.sharedTranslator('app')
  // @ts-expect-error no such key
  expect(() => t('common.cancle')).not.toThrow()
  // @ts-expect-error the title names what is disconnected
  expect(() => t('disconnect.title')).not.toThrow()
  // @ts-expect-error the argument is called name
  expect(() => t('disconnect.title', { title: 'x' })).not.toThrow()
  const step: 'cancel' | 'delete' = 'cancel'
  expect(t(`common.${step}`)).toBe('Cancel')
})
