import { useEffect, useState } from 'react'
import { useTexts } from '../../lib/i18n'
import { useStore } from '../../lib/store'
import { PixelSprite } from '../../ui'
import { ArcadeFrame } from './ArcadeFrame'
import { LegalOverlay } from './legal/LegalOverlay'
import { createOnboarding, type OnComplete } from './onboarding/flow'
import { OwnKeyScreen } from './onboarding/OwnKeyScreen'

export interface OnboardingScreenProps {
  readonly onComplete: OnComplete
}

/** From a fresh installation to a provider that works and terms that are agreed to. */
export function OnboardingScreen({ onComplete }: OnboardingScreenProps) {
  const [flow] = useState(() => createOnboarding())
  const state = useStore(flow.state)
  useEffect(() => flow.follow(onComplete), [flow, onComplete])
  useEffect(() => void flow.loadModels(), [flow])

  if (state.legalText) {
    return (
      <ArcadeFrame>
        <LegalOverlay doc={state.legalText} onClose={() => flow.change({ legalText: null })} />
      </ArcadeFrame>
    )
  }
  if (state.phase === 'success') return <SuccessView />
  return <OwnKeyScreen flow={flow} state={state} />
}

function SuccessView() {
  const t = useTexts('setup')
  return (
    <ArcadeFrame
      title={t('onboarding.success.title')}
      subtitle={t('onboarding.success.subtitle')}
      inUse="vekko"
    >
      <output className="arc-column arc-pop">
        <PixelSprite name="vekko" size={96} bob />
        <strong className="arc-big">{t('onboarding.success.heading')}</strong>
        <span className="arc-ready">
          <PixelSprite name="coin" size={24} />
          {t('onboarding.success.readyToGo')}
        </span>
      </output>
    </ArcadeFrame>
  )
}
