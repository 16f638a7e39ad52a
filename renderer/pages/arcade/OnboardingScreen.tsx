/*
 * Draws the view that the onboarding flow's state calls for and hands the flow to it, so that the
 * views can act on it. A legal text, while one is open, takes the place of any view; closing it
 * sets it to null and the view before returns, because the flow lives in this component.
 */
import { useEffect, useState } from 'react'
import { useStore } from '../../lib/store'
import { ArcadeFrame } from './ArcadeFrame'
import { LegalOverlay } from './legal/LegalOverlay'
import { AccountCard } from './onboarding/AccountCard'
import { createOnboarding } from './onboarding/flow'
import { OwnKeyScreen } from './onboarding/OwnKeyScreen'
import { type Outside, realOutside } from './onboarding/outside'
import type { OnComplete } from './onboarding/session'
import { shownView } from './onboarding/state'
import { OrganizationPick, ReadyView, SuccessView, WelcomeView } from './onboarding/views'

export interface OnboardingScreenProps {
  readonly onComplete: OnComplete
  readonly outside?: Outside
}

/** From a fresh installation to a provider that works and terms that are agreed to. */
export function OnboardingScreen({ onComplete, outside = realOutside }: OnboardingScreenProps) {
  // Made once for each mount: a later change of `outside` has no effect.
  const [flow] = useState(() => createOnboarding(outside))
  const state = useStore(flow.state)
  // Effects run in the order they are written, so on mounting the flow is followed before it
  // starts to load.
  useEffect(() => flow.follow(onComplete), [flow, onComplete])
  useEffect(() => flow.load(), [flow])

  if (state.legalText) {
    return (
      <ArcadeFrame>
        <LegalOverlay doc={state.legalText} onClose={() => flow.change({ legalText: null })} />
      </ArcadeFrame>
    )
  }
  switch (shownView(state)) {
    case 'welcome':
      return <WelcomeView />
    case 'ready':
      return <ReadyView flow={flow} />
    case 'pick-org':
      return <OrganizationPick flow={flow} state={state} />
    case 'success':
      return <SuccessView state={state} />
    case 'own-key':
      return <OwnKeyScreen flow={flow} state={state} />
    case 'account':
      return <AccountCard flow={flow} state={state} />
  }
}
