import { useTexts } from '../../../lib/i18n'
import { registrationUrl } from '../../../lib/hosted/hosted-links'
import { openAddress } from '../../../lib/open-address'
import { host } from '../../../platform/host'
import { FormField, Input, PixelSprite, SpokenText } from '../../../ui'
import { ArcadeIndeterminateBar } from '../arcade-bars'
import { ArcadeFrame } from '../ArcadeFrame'
import { AgreementLine, BusyBlock, ErrorBlock } from './blocks'
import type { OnboardingFlow } from './flow'
import { focusAtOnce } from './focus'
import type { OnboardingState } from './state'
import '../arcade.css'

interface CardProps {
  readonly flow: OnboardingFlow
  readonly state: OnboardingState
}

const BENEFITS = ['routing', 'connectors', 'dashboards'] as const

/** The first screen where there is an account to have. */
export function AccountCard({ flow, state }: CardProps) {
  const t = useTexts('setup')
  const { phase } = state
  const canOnlySignIn = host.isMobileShell || state.mustSignIn
  return (
    <ArcadeFrame
      title={t('onboarding.quorl.title')}
      subtitle={t('onboarding.quorl.subtitle')}
      caret
    >
      <div className="arc-column">
        <section className="arc-panel arc-form">
          <header className="arc-head">
            <PixelSprite name="bolt" size={48} title="Verdile" />
            <div>
              <b>VERDILE</b>
              <small>{t('onboarding.quorl.managedBy')}</small>
            </div>
          </header>
          <ul className="arc-benefits">
            {BENEFITS.map((benefit) => (
              <li key={benefit}>{t(`onboarding.quorl.benefits.${benefit}`)}</li>
            ))}
          </ul>
          {host.isDesktop && <SignInButtons flow={flow} state={state} />}
          {host.isWeb && (canOnlySignIn ? <SignInAgain /> : <KeyForm flow={flow} state={state} />)}
        </section>
        {phase === 'validating' && <BusyBlock />}
        {phase === 'signin-wait' && <SignInWait onCancel={flow.cancelBrowser} />}
        {phase === 'signup-wait' && <SignUpWait onCancel={flow.cancelBrowser} />}
        {phase === 'signup-verify' && <VerifyNote />}
        {phase === 'error' && <ErrorBlock error={state.error} />}
        {phase !== 'validating' && (
          <>
            {!state.mustSignIn && (
              <button type="button" className="arc-link" onClick={flow.continueWithoutAccount}>
                {t('onboarding.quorl.continueWithout')}
              </button>
            )}
            <AgreementLine flow={flow} />
          </>
        )}
      </div>
    </ArcadeFrame>
  )
}

function SignInButtons({ flow, state: { phase } }: CardProps) {
  const t = useTexts('setup')
  const isBusy = phase === 'validating'
  return (
    <>
      <button
        type="button"
        className="arc-btn primary"
        disabled={isBusy || phase === 'signup-wait'}
        onClick={flow.signUpHosted}
      >
        {isBusy ? t('onboarding.quorl.oneMoment') : t('onboarding.quorl.createAccount')}
      </button>
      <button
        type="button"
        className="arc-btn"
        disabled={isBusy || phase === 'signin-wait'}
        onClick={flow.signInHosted}
      >
        {t('onboarding.quorl.signIn')}
      </button>
    </>
  )
}

/** The page asks who is there as it starts. Whoever left that, or failed, is here and may try again. */
function SignInAgain() {
  const t = useTexts('setup')
  return (
    <button type="button" className="arc-btn primary" onClick={() => window.location.reload()}>
      {t('onboarding.quorl.signIn')}
    </button>
  )
}

/** A hosted page takes the account's key. */
function KeyForm({ flow, state: { phase, cardKey } }: CardProps) {
  const t = useTexts('setup')
  const isBusy = phase === 'validating'
  const isReady = !isBusy && cardKey.trim() !== ''
  return (
    <form
      className="arc-fields"
      onSubmit={(event) => {
        event.preventDefault()
        if (isReady) void flow.connectWithKey()
      }}
    >
      <FormField label={t('onboarding.quorl.apiKeyLabel')}>
        <Input
          // It was off while the key was checked: whoever typed it goes on there.
          ref={phase === 'error' ? focusAtOnce : undefined}
          type="password"
          autoComplete="off"
          placeholder="vrd-…"
          disabled={isBusy}
          value={cardKey}
          onChange={(key) => flow.change({ cardKey: key })}
        />
      </FormField>
      <button type="submit" className="arc-btn primary" disabled={!isReady}>
        {isBusy ? t('onboarding.quorl.connecting') : t('onboarding.quorl.connect')}
      </button>
      <p className="arc-small">
        {t('onboarding.quorl.noAccount')}{' '}
        <button
          type="button"
          className="arc-link"
          onClick={() => openAddress(registrationUrl('web'))}
        >
          {t('onboarding.quorl.createOne')}
        </button>
      </p>
    </form>
  )
}

interface CancelProps {
  readonly onCancel: () => void
}

function SignInWait(props: CancelProps) {
  const t = useTexts('code')
  const provider = 'Verdile'
  return (
    <BrowserWait
      {...props}
      spriteTitle={useTexts('library')('dataVault.oauth.waiting', { provider })}
      heading={t('connectors.browser.title')}
      body={t('connectors.browser.hint', { provider })}
    />
  )
}

/** How to go on once the address of a new account is confirmed. */
function VerifyNote() {
  const t = useTexts('setup')
  const [before, name, after] = [
    t('onboarding.quorl.verifyBefore'),
    t('onboarding.quorl.signIn'),
    t('onboarding.quorl.verifyAfter'),
  ]
  return (
    <div className="arc-small">
      {before} <strong>{name}</strong> {after}
      <SpokenText>{`${before} ${name} ${after}`}</SpokenText>
    </div>
  )
}

function SignUpWait(props: CancelProps) {
  const t = useTexts('setup')
  return (
    <BrowserWait
      {...props}
      spriteTitle={t('onboarding.signupWait.spriteTitle')}
      heading={t('onboarding.signupWait.heading')}
      body={t('onboarding.signupWait.body')}
    />
  )
}

interface BrowserWaitProps extends CancelProps {
  readonly spriteTitle: string
  readonly heading: string
  readonly body: string
}

function BrowserWait({ spriteTitle, heading, body, onCancel }: BrowserWaitProps) {
  const t = useTexts('setup')
  return (
    <section className="arc-wait">
      <PixelSprite name="bolt" size={48} title={spriteTitle} bob />
      <ArcadeIndeterminateBar cells={20} />
      <p>
        <strong>{heading}</strong>
        <br />
        {body}{' '}
        <button type="button" className="arc-link" onClick={onCancel}>
          {t('onboarding.signupWait.cancel')}
        </button>
      </p>
      <SpokenText>{`${heading}. ${body}`}</SpokenText>
    </section>
  )
}
