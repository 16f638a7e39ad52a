/*
 * Connects the provider rows to the settings draft. The change functions read the current draft,
 * have a new one made from it and store that, which renders the components that read it through
 * the hooks. They also mark the providers as touched on the screen state. A provider's status is
 * worked out from the draft, the sign-in and the progress of saving together.
 */
import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useStore } from '../../../../lib/store'
import {
  addedProvider,
  changedProvider,
  configuredProviders,
  isProviderConfigured,
  listedProviders,
  newProviderEntry,
  removedProvider,
  type ProviderField,
} from '../../../lib/settings/provider-entries'
import { providerStatusOf, type ProviderStatus } from '../../../lib/settings/provider-status'
import { STORED_KEY } from '../../../lib/settings/settings-model'
import { isSsoConnected } from '../../../state/account/sso'
import { areProviderTestsAvailable, forgetTests } from '../draft/provider-tests'
import { changeScreen, setEditing, useScreen } from '../draft/screen-state'
import { draftedSettings, setSettings, useDrafted } from '../draft/settings-draft'

const touch = (): void => changeScreen({ providersTouched: true })

export function changeProviderField(type: string, field: ProviderField, value: string): void {
  touch()
  setSettings(changedProvider(draftedSettings.get(), type, field, value))
  // A name has no bearing on whether a key works, and STORED_KEY brings no newly typed key. In
  // both cases the test results stay and the form isn't held open.
  if (field === 'name' || value === STORED_KEY) return
  // A pasted key may pass its first test: the field must not go from under the person's hands.
  setEditing(type, true)
  // The old result was for the earlier key or address and says nothing about the new one.
  forgetTests(type)
}

export function addProvider(type: string): void {
  touch()
  setSettings(addedProvider(draftedSettings.get(), type))
}

export function removeProvider(type: string): void {
  touch()
  setSettings(removedProvider(draftedSettings.get(), type))
}

/**
 * A type that the draft doesn't list yields a fresh entry, so callers can take fields from it
 * without a check.
 */
export const useProviderEntry = (type: string) =>
  useDrafted(
    (drafted) =>
      listedProviders(drafted).find((entry) => entry.type === type) ?? newProviderEntry(type),
  )

/** How a provider does, as every part of the dialog tells it. */
export function useProviderStatus(type: string): ProviderStatus {
  const isSignedIn = useStore(isSsoConnected)
  const { isSaving, initialTestDone } = useScreen((screen) => ({
    isSaving: screen.isSaving,
    initialTestDone: screen.initialTestDone,
  }))
  // Saving counts as testing only where tests can be run. Elsewhere a save leaves testInProgress
  // false.
  return useDrafted((drafted) =>
    providerStatusOf(type, drafted, {
      isSignedIn,
      initialTestDone,
      testInProgress: areProviderTestsAvailable() && isSaving,
      configured: isProviderConfigured(listedProviders(drafted).find((one) => one.type === type)),
    }),
  )
}

/** By a key, or by the account that somebody is signed in with. */
export function useIsHostedConnected(): boolean {
  // Both hooks run before the two answers are joined, since a hook must not be skipped on some
  // renders.
  const isSignedIn = useStore(isSsoConnected)
  const hasKey = useDrafted((drafted) =>
    configuredProviders(drafted).some(({ type }) => type === HOSTED_PROVIDER),
  )
  return isSignedIn || hasKey
}
