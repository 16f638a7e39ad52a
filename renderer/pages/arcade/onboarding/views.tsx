/*
 * Draws the screens for the 'welcome', 'ready', 'pick-org' and 'success' results of `shownView`.
 * None of them keeps onboarding state: what they show comes from `OnboardingState`, and what the
 * person does goes out through `flow`. Picking an organisation takes two steps, first
 * `flow.change` with the id, then `flow.finishHostedSetup` with the id read back from the state.
 * The welcome and success screens have no controls, so something outside them has to move the
 * first run on.
 */
import { useRef } from 'react'
import { STOCK_PRODUCT_NAME } from '../../../../shared/product-name'
import { organizationLabel } from '../../../../shared/hosted/quorl-orgs'
import { DOWNLOAD_URL } from '../../../lib/hosted/hosted-links'
import { useTexts } from '../../../lib/i18n'
import { openAddress } from '../../../lib/open-address'
import { host } from '../../../platform/host'
import { PixelSprite, Radio, RadioGroup } from '../../../ui'
import { ArcadeFrame } from '../ArcadeFrame'
import { AgreementLine } from './blocks'
import type { OnboardingFlow } from './flow'
import type { OnboardingState } from './state'
import '../arcade.css'

const DOWNLOAD_PAUSE_MS = 1000

interface ViewProps {
  readonly flow: OnboardingFlow
  readonly state: OnboardingState
}

/**
 * Shown while `isConfigured` is null or `isAutomatic` is set. A failed save clears `isAutomatic`
 * and sets the 'error' phase, which `shownView` never sends here, so nobody is left on a screen
 * without a button.
 */
export function WelcomeView() {
  const t = useTexts('setup')
  return (
    <ArcadeFrame
      title={t('onboarding.welcome.title')}
      subtitle={t('onboarding.welcome.subtitle')}
      inUse="vekko"
    >
      <div className="arc-column">
        <PixelSprite name="vekko" size={80} bob title="Vekko" />
      </div>
    </ArcadeFrame>
  )
}

/** A hosted page whose server is set up already. */
export function ReadyView({ flow }: Pick<ViewProps, 'flow'>) {
  const t = useTexts('setup')
  // Starts one pause in the past so that the first click counts. A click 400 ms after the page
  // began gives 400 - (-1000) = 1400 and opens; starting from 0 it would give 400 and be
  // swallowed.
  const openedAt = useRef(-DOWNLOAD_PAUSE_MS)
  const openDownload = () => {
    if (performance.now() - openedAt.current < DOWNLOAD_PAUSE_MS) return
    openedAt.current = performance.now()
    openAddress(DOWNLOAD_URL)
  }
  return (
    <ArcadeFrame
      title={STOCK_PRODUCT_NAME}
      subtitle={t('onboarding.ready.subtitle')}
      inUse="vekko"
      caret
    >
      <div className="arc-column">
        <PixelSprite name="vekko" size={96} bob />
        <p>{t('onboarding.ready.body')}</p>
        <button type="button" className="arc-btn primary" onClick={flow.finish}>
          {t('onboarding.continue')}
        </button>
        {!host.isMobileShell && (
          <p className="arc-small">
            {t('onboarding.ready.desktop')}{' '}
            <button type="button" className="arc-link" onClick={openDownload}>
              {t('onboarding.ready.getDesktop')}
            </button>
          </p>
        )}
        <AgreementLine flow={flow} />
      </div>
    </ArcadeFrame>
  )
}

export function OrganizationPick({ flow, state: { orgs, pickedOrg, phase } }: ViewProps) {
  const t = useTexts('setup')
  // `shownView` maps 'join-org' to this same screen. Locking both the choice and the button keeps
  // the pick from changing, and a second setup from starting, while the first one runs.
  const isJoining = phase === 'join-org'
  const tApp = useTexts('app')
  return (
    <ArcadeFrame
      title={t('onboarding.pickOrg.title')}
      subtitle={t('onboarding.pickOrg.subtitle')}
      caret
    >
      <div className="arc-column">
        <p className="arc-small">{t('onboarding.pickOrg.body')}</p>
        <section className="arc-panel arc-form">
          <RadioGroup
            name="quorl-organization"
            aria-label={t('onboarding.pickOrg.title')}
            value={pickedOrg}
            disabled={isJoining}
            onValueChange={(id) => flow.change({ pickedOrg: id })}
          >
            {orgs.map((org) => {
              // The id stands in for a missing label, so the organisation can still be told apart
              // and picked.
              const label = organizationLabel(org, tApp) ?? org.id
              return (
                <Radio key={org.id} value={org.id}>
                  <span className="cut" title={label}>
                    {label}
                  </span>
                </Radio>
              )
            })}
          </RadioGroup>
          <button
            type="button"
            className="arc-btn primary"
            disabled={!pickedOrg || isJoining}
            onClick={() => flow.finishHostedSetup(pickedOrg)}
          >
            {t(isJoining ? 'onboarding.quorl.oneMoment' : 'onboarding.continue')}
          </button>
        </section>
      </div>
    </ArcadeFrame>
  )
}

/**
 * Needs no button: after a successful save the session itself calls its listener once
 * `SUCCESS_SHOWN_MS` has passed.
 */
export function SuccessView({ state }: Pick<ViewProps, 'state'>) {
  const t = useTexts('setup')
  const organization = organizationLabel(state.workingOrg, useTexts('app'))
  return (
    <ArcadeFrame
      title={t('onboarding.success.title')}
      subtitle={state.isSkipped ? undefined : t('onboarding.success.subtitle')}
      inUse="vekko"
    >
      <output className="arc-column arc-pop">
        <PixelSprite name="vekko" size={96} bob />
        <strong className="arc-big">{t('onboarding.success.heading')}</strong>
        {organization && (
          <span>
            {t('onboarding.success.workingIn')} <strong>{organization}</strong>
          </span>
        )}
        <span className="arc-ready">
          <PixelSprite name="coin" size={24} />
          {t('onboarding.success.readyToGo')}
        </span>
      </output>
    </ArcadeFrame>
  )
}
