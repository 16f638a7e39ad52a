import { fullStop, useTexts } from '../../../lib/i18n'
import { PixelSprite, SpokenText } from '../../../ui'
import { ArcadeIndeterminateBar } from '../arcade-bars'
import type { OnboardingFlow } from './flow'
import { showAtOnce } from './focus'
import '../arcade.css'

export function BusyBlock() {
  const t = useTexts('setup')
  return (
    <div className="arc-busy">
      <PixelSprite name="bolt" size={48} title={t('onboarding.validating.spriteTitle')} bob />
      <ArcadeIndeterminateBar cells={20} />
      <span aria-hidden="true">{t('onboarding.validating.label')}</span>
      <SpokenText>{t('onboarding.validating.label')}</SpokenText>
    </div>
  )
}

export function ErrorBlock({ error }: { readonly error: string }) {
  if (!error) return null
  return (
    <p className="arc-error" role="alert" ref={showAtOnce}>
      <span aria-hidden="true">✗</span>
      <span>{error}</span>
    </p>
  )
}

/** Nobody ticks a box: to go on is to agree, and this line says so. */
export function AgreementLine({ flow }: { readonly flow: OnboardingFlow }) {
  const t = useTexts('setup')
  return (
    <p className="arc-small">
      {t('onboarding.agreePrefix')}{' '}
      <button
        type="button"
        className="arc-link"
        onClick={() => flow.change({ legalText: 'terms' })}
      >
        {t('legal.terms')}
      </button>{' '}
      {t('onboarding.agreeAnd')}{' '}
      <button
        type="button"
        className="arc-link"
        onClick={() => flow.change({ legalText: 'privacy' })}
      >
        {t('legal.privacy')}
      </button>
      {fullStop()}
    </p>
  )
}
