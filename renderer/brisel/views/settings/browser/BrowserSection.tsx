import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useState, type ReactNode } from 'react'
import { formatSentences, useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Badge, Button, Switch } from '../../../../ui'
import { roleProvider } from '../../../lib/settings/provider-roles'
import { askBrowseStatus } from '../../../state/browser/offer'
import { agentLabel } from '../../../state/store/server'
import { setSetting, useDrafted, useSetting } from '../draft/settings-draft'
import { SettingsRow, SettingsSectionCard, SwitchRow } from '../layout/SettingsSectionCard'
import { useBrowseStatus } from './browse-status'
import { BrowserInfo } from './BrowserInfo'
import { DecisionSetup } from './DecisionSetup'
import { InfoTip } from './InfoTip'
import { SignOutRow } from './SignOutRow'
import '../layout/layout.css'
import './browser.css'

const ENTITLEMENTS: ReadonlyMap<unknown, 'notEntitled' | 'organizationOff'> = new Map([
  ['not_entitled', 'notEntitled'],
  ['organization_off', 'organizationOff'],
])

/** The browser that the person and the agent share, if there is one for them. */
export function BrowserSection() {
  const t = useTexts('settingsTools')
  const { record, hasFailed } = useBrowseStatus()
  const [hasPassed, setHasPassed] = useState(false)
  const isHosted = useDrafted((drafted) => roleProvider(drafted, 'planning') === HOSTED_PROVIDER)
  const decider = record?.['decisions_model']
  const needsDecider = record !== null && decider === null && !hasPassed
  const isIdle = needsDecider && record['own_decisions_unused'] === true
  const setup: DeciderSetup = {
    isNeeded: needsDecider,
    isIdle,
    canSet: record?.['can_set_decisions_model'] === true && !isIdle,
    onPassed: () => setHasPassed(true),
  }
  if (record?.['available'] === true && (!host.isWeb || isHosted)) {
    return <BrowserCard setup={setup} decider={decider} />
  }
  const refusal = ENTITLEMENTS.get(record?.['status'])
  if (refusal) {
    return (
      <Frame>
        <FirstRow subtitle={t(`browser.${refusal}`)} />
      </Frame>
    )
  }
  if (record !== null || !hasFailed || !(host.isWeb || host.supportsInAppBrowser)) return null
  return (
    <Frame>
      <FirstRow
        subtitle={t('browser.statusUnconfirmed')}
        notice={
          <Button size="sm" className="browser-retry" onClick={() => void askBrowseStatus()}>
            {t('browser.retry')}
          </Button>
        }
      >
        <BrowserSwitch setup={setup} onSetUp={() => {}} />
      </FirstRow>
    </Frame>
  )
}

/** Without a model for small decisions the browser would be too slow to be of use. */
interface DeciderSetup {
  readonly isNeeded: boolean
  /** There is one that can't do this yet. */
  readonly isIdle: boolean
  readonly canSet: boolean
  readonly onPassed: () => void
}

function Frame({ children }: { readonly children: ReactNode }) {
  const t = useTexts('settingsTools')
  return (
    <SettingsSectionCard title={t('browser.sharedBrowser')}>
      {children}
      <SignOutRow />
    </SettingsSectionCard>
  )
}

interface FirstRowProps {
  readonly subtitle: string
  readonly notice?: ReactNode
  readonly children?: ReactNode
}

function FirstRow(props: FirstRowProps) {
  const t = useTexts('settingsTools')
  const title = (
    <>
      {t('browser.useSharedBrowser')}
      <Badge size="xs" variant="accent">
        {t('browser.beta')}
      </Badge>
    </>
  )
  return <SettingsRow beside title={title} {...props} />
}

interface BrowserSwitchProps {
  readonly setup: DeciderSetup
  readonly onSetUp: (isOpen: boolean) => void
}

function BrowserSwitch({ setup, onSetUp }: BrowserSwitchProps) {
  const t = useTexts('settingsTools')
  return (
    <Switch
      aria-label={t('browser.sharedBrowser')}
      checked={useSetting('browserEnabled') === true && !setup.isNeeded}
      disabled={setup.isNeeded && !setup.canSet}
      onCheckedChange={(isOn) => {
        const mustSetUp = isOn && setup.isNeeded
        onSetUp(mustSetUp)
        if (!mustSetUp) setSetting('browserEnabled', isOn)
      }}
    />
  )
}

function BrowserCard(props: { readonly setup: DeciderSetup; readonly decider: unknown }) {
  const { setup, decider } = props
  const t = useTexts('settingsTools')
  const agent = useStore(agentLabel)
  const [isSettingUp, setIsSettingUp] = useState(false)
  const isEnabled = useSetting('browserEnabled') === true
  const words = (): readonly (string | false)[] => {
    if (setup.isIdle) return [t('browser.ownDecisionsUnused')]
    if (!setup.isNeeded) return []
    const way = setup.canSet
      ? t('browser.decisionsSetUp', { agent })
      : t('browser.decisionsAskAdmin')
    return [isEnabled && t('browser.decisionsRemoved'), way]
  }
  const notice = formatSentences(words())
  const turnOn = () => {
    setup.onPassed()
    setIsSettingUp(false)
    setSetting('browserEnabled', true)
  }
  return (
    <Frame>
      <FirstRow
        subtitle={t(
          host.supportsInAppBrowser ? 'browser.desktopDisclosure' : 'browser.webDisclosure',
          { agent },
        )}
        notice={notice && <p className="setting-note browser-notice">{notice}</p>}
      >
        <BrowserInfo decider={decider}>
          <BrowserSwitch setup={setup} onSetUp={setIsSettingUp} />
        </BrowserInfo>
      </FirstRow>
      {setup.isNeeded && setup.canSet && (isSettingUp || isEnabled) && (
        <DecisionSetup onPassed={turnOn} />
      )}
      {isEnabled && !setup.isNeeded && <StepRows agent={agent} />}
    </Frame>
  )
}

function StepRows({ agent }: { readonly agent: string }) {
  const t = useTexts('settingsTools')
  return (
    <>
      <SwitchRow
        title={t('browser.approveStepsTitle')}
        subtitle={t('browser.approveStepsHelp', { agent })}
        checked={useSetting('browserApproveSteps') !== false}
        onChange={(isOn) => setSetting('browserApproveSteps', isOn)}
      />
      <SettingsRow beside title={t('browser.onlyWhenNeededTitle')}>
        <InfoTip
          label={t('browser.onlyWhenNeededLearn')}
          info={t('browser.onlyWhenNeededHelp', { agent })}
        >
          <Switch
            aria-label={t('browser.onlyWhenNeededTitle')}
            checked={useSetting('browserOnlyWhenNeeded') !== false}
            onCheckedChange={(isOn) => setSetting('browserOnlyWhenNeeded', isOn)}
          />
        </InfoTip>
      </SettingsRow>
    </>
  )
}
