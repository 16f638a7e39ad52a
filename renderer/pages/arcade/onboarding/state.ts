import { KNOWN_MODELS } from '../../../brisel/lib/models/known-models'
import type { QuorlOrg } from '../../../../shared/hosted/quorl-orgs'
import type { LegalDocument } from '../legal/LegalOverlay'
import type { Outside } from './outside'
import type { EnteredProvider } from './provider-choice'

/** The person is signing in, or up, in their own browser. */
export type BrowserPhase = 'signin-wait' | 'signup-wait'

export const isBrowserPhase = (phase: OnboardingPhase): phase is BrowserPhase =>
  phase === 'signin-wait' || phase === 'signup-wait'

export type OnboardingPhase =
  | BrowserPhase
  | 'choose'
  | 'validating'
  | 'error'
  | 'success'
  | 'signup-verify'
  | 'pick-org'
  /** The organisation that was picked is being set up. */
  | 'join-org'
  /** There are no hosted models to run on: a provider of one's own is needed. */
  | 'quorl-no-llm'

export interface OnboardingState extends EnteredProvider {
  /** Without a hosted service there is only the key of one's own. */
  readonly hasAccounts: boolean
  /** The hosted account, or a key of one's own. */
  readonly view: 'quorl' | 'byok'
  readonly phase: OnboardingPhase
  readonly error: string
  /** What was entered is on its way to the settings, which nothing calls off. */
  readonly isSaving: boolean
  /** The person chose to go on without an account. */
  readonly isSkipped: boolean
  /** What is typed on the account card. */
  readonly cardKey: string
  readonly orgs: readonly QuorlOrg[]
  readonly pickedOrg: string
  readonly workingOrg: QuorlOrg | null
  /** What a hosted page's server says of itself; null until it does. */
  readonly isConfigured: boolean | null
  readonly orgMode: boolean | null
  /** This page is for people with an account, and signing in failed: nothing else leads on. */
  readonly mustSignIn: boolean
  /** A visitor who is signed in already is set up without a click. */
  readonly isAutomatic: boolean
  /** What the person's own server says that it has. */
  readonly serverModels: readonly string[]
  readonly recommendedModels: Readonly<Record<string, readonly string[]>>
  readonly modelLabels: Readonly<Record<string, string>>
  readonly legalText: LegalDocument | null
}

/** Only a server of one's own knows what it has. */
export const modelOptions = ({
  provider,
  serverModels,
  recommendedModels,
}: Pick<OnboardingState, 'provider' | 'serverModels' | 'recommendedModels'>): readonly string[] =>
  provider === 'openai-compatible' ? serverModels : (recommendedModels[provider] ?? [])

export const initialState = ({
  isWeb,
  offers,
}: Pick<Outside, 'isWeb' | 'offers'>): OnboardingState => ({
  hasAccounts: offers.account,
  view: offers.account ? 'quorl' : 'byok',
  phase: offers.account ? 'choose' : 'quorl-no-llm',
  error: '',
  isSaving: false,
  isSkipped: false,
  provider: 'anthropic',
  providerKey: '',
  baseUrl: '',
  model: '',
  typedModel: '',
  cardKey: '',
  orgs: [],
  pickedOrg: '',
  workingOrg: null,
  isConfigured: isWeb ? null : false,
  orgMode: isWeb ? null : false,
  mustSignIn: false,
  isAutomatic: false,
  serverModels: [],
  recommendedModels: KNOWN_MODELS,
  modelLabels: {},
  legalText: null,
})

export type OnboardingView = 'welcome' | 'ready' | 'pick-org' | 'success' | 'own-key' | 'account'

export function shownView(state: OnboardingState): OnboardingView {
  const { phase, view, isConfigured, isAutomatic } = state
  if (phase !== 'success' && phase !== 'error') {
    if (isConfigured === null || isAutomatic) return 'welcome'
    if (isConfigured) return 'ready'
  }
  if (phase === 'join-org') return 'pick-org'
  if (phase === 'pick-org' || phase === 'success') return phase
  const isOwnKey = view === 'byok' && (phase === 'quorl-no-llm' || phase === 'validating')
  return isOwnKey || !state.hasAccounts ? 'own-key' : 'account'
}
