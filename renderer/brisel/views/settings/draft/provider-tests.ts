/** Tries the keys of providers, and tells everybody how that went. */
import { asRecord, isRecord, type JsonRecord } from '../../../../../shared/json'
import { host } from '../../../../platform/host'
import { testProviders, type ProviderTests } from '../../../api/settings'
import { deepEqualJson } from '../../../../../shared/deep-equal'
import { configuredProviders, listedProviders } from '../../../lib/settings/provider-entries'
import type { ProviderEntry } from '../../../lib/settings/settings-model'
import { changeSettings, settings } from '../../../state/data/settings'
import { changeScreen } from './screen-state'
import { draftedSettings } from './settings-draft'

/** A hosted page may be told that its server tests nothing. */
export const areProviderTestsAvailable = (): boolean =>
  !host.isWeb ||
  document.querySelector<HTMLMetaElement>('meta[name="brisel-provider-tests-enabled"]')?.content !==
    'false'

export const hasFailedProvider = (drafted: JsonRecord): boolean => {
  const { providerStatus } = settings.get()
  return (
    areProviderTestsAvailable() &&
    isRecord(providerStatus) &&
    configuredProviders(drafted).some(({ type }) => providerStatus[type] === 'fail')
  )
}

const mapOf = (name: 'providerStatus' | 'providerStatusDetails' | 'providerStatusReasons') => {
  const map = settings.get()[name]
  return asRecord(map)
}

const without = (map: JsonRecord, types: readonly string[]): JsonRecord =>
  Object.fromEntries(Object.entries(map).filter(([type]) => !types.includes(type)))

/** A new key was not tested yet, whatever was said of the old one. */
export const forgetTests = (type: string): void =>
  changeSettings({
    providerStatus: without(mapOf('providerStatus'), [type]),
    providerStatusDetails: without(mapOf('providerStatusDetails'), [type]),
    providerStatusReasons: without(mapOf('providerStatusReasons'), [type]),
  })

const accessOf = (type: string): unknown => {
  const entry = listedProviders(draftedSettings.get()).find((one) => one.type === type)
  return [entry?.apiKey, entry?.baseUrl]
}

/**
 * Answers with how to tell everybody. Who waited tells it together with the end of the wait: between the
 * two a refused key would count as being tested still, and its field go from under the person's hands.
 */
export async function runProviderTests(entries: readonly ProviderEntry[]): Promise<() => void> {
  if (!areProviderTestsAvailable() || entries.length === 0) return () => {}
  const asked = new Map(entries.map(({ type }) => [type, accessOf(type)]))
  const answer = await testProviders(entries)
  return () => tellTests(answer, asked)
}

function tellTests(answer: ProviderTests, asked: ReadonlyMap<string, unknown>): void {
  // An answer for a key that was replaced meanwhile says nothing of the new one.
  const tested = Object.keys(answer.providerStatus).filter((type) =>
    deepEqualJson(asked.get(type), accessOf(type)),
  )
  const told = (map: JsonRecord) =>
    Object.fromEntries(tested.filter((type) => type in map).map((type) => [type, map[type]]))
  const knowsReasons = Object.keys(answer.providerStatusReasons).length > 0
  const reasons = tested.map((type) => [type, answer.providerStatusReasons[type] ?? null])
  changeSettings({
    providerStatus: { ...mapOf('providerStatus'), ...told(answer.providerStatus) },
    providerStatusDetails: {
      ...mapOf('providerStatusDetails'),
      ...told(answer.providerStatusDetails),
    },
    providerStatusReasons: {
      ...without(mapOf('providerStatusReasons'), tested),
      ...(knowsReasons && Object.fromEntries(reasons)),
    },
  })
}

let isTested = false

/** The first test of an opened dialog: as soon as there is a key to test. */
export function testOnce(): void {
  if (isTested) return
  const entries = configuredProviders(draftedSettings.get())
  if (!areProviderTestsAvailable() || entries.length === 0) {
    changeScreen({ initialTestDone: true })
    return
  }
  isTested = true
  const end = () => changeScreen({ initialTestDone: true })
  void runProviderTests(entries).then((tell) => {
    tell()
    end()
  }, end)
}
export const forgetFirstTest = (): void => {
  isTested = false
}
