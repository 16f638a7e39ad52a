/*
 * Picks one of two first-run screens and ties each to the boot step that follows it:
 * completeOnboarding after 'auth', completeSetup after 'setup'.
 */
import '../../../lib/i18n/english'
import { InstallScreen } from '../../../pages/arcade/InstallScreen'
import { OnboardingScreen } from '../../../pages/arcade/OnboardingScreen'
import { completeOnboarding, completeSetup } from './boot'

/** What people see once, and never load again. */
export function FirstRun({ state }: { readonly state: 'auth' | 'setup' }) {
  return state === 'auth' ? (
    <OnboardingScreen onComplete={completeOnboarding} />
  ) : (
    <InstallScreen onComplete={completeSetup} />
  )
}
