/*
 * Lists the providers of the settings draft as cards and ends with a button that turns into a
 * picker of those not yet listed. Choosing one writes it to the draft, which renders the list
 * again with the new card, and the focus moves into that card. Whether the picker is open is known
 * to AddProvider alone.
 */
import { useState } from 'react'
import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Button, Icon, IconButton } from '../../../../ui'
import { saidOf } from '../../../lib/records'
import { listedProviders, missingProviders } from '../../../lib/settings/provider-entries'
import { pageOf } from '../../../lib/settings/provider-pages'
import { useDrafted } from '../draft/settings-draft'
import { focusSoon } from '../layout/focus-soon'
import { SettingsSectionCard } from '../layout/SettingsSectionCard'
import { ProviderCard } from './ProviderCard'
import { addProvider } from './use-provider'
import './providers.css'

export function ProvidersSection() {
  const t = useTexts('settings')
  const types = useDrafted((drafted) => listedProviders(drafted).map(({ type }) => type))
  // Hides the hosted provider where the host offers no account. The draft keeps its entry.
  const offered = types.filter((type) => type !== HOSTED_PROVIDER || host.offers.account)
  return (
    <SettingsSectionCard title={t('providers.title')}>
      {offered.map((type) => (
        <ProviderCard key={type} type={type} />
      ))}
      <AddProvider />
    </SettingsSectionCard>
  )
}

function AddProvider() {
  const t = useTexts('settings')
  const [isOpen, setIsOpen] = useState(false)
  const { missing, labels } = useDrafted((drafted) => ({
    missing: missingProviders(listedProviders(drafted)),
    labels: drafted.providerTypeLabels,
  }))
  // An open picker also gives way to the button once nothing is missing, as it would have no
  // choices left.
  if (!isOpen || missing.length === 0) {
    // The full list is told by aria-disabled and not by disabled, so the button can still be
    // focused and its tooltip can explain why. A click then sets isOpen to false, which changes
    // nothing.
    const isFull = missing.length === 0
    return (
      <button
        type="button"
        className="add-row"
        aria-disabled={isFull || undefined}
        title={t(isFull ? 'providers.allConfigured' : 'providers.addAnother')}
        onClick={() => setIsOpen(!isFull)}
      >
        <Icon of="plus" />
        {t('providers.add')}
      </button>
    )
  }
  return (
    <div className="choose-provider">
      <span>{t('providers.choose')}</span>
      {missing.map((type, index) => {
        const description = pageOf(type)?.description
        return (
          <Button
            key={type}
            size="sm"
            // Took the place of the button that was pressed.
            // oxlint-disable-next-line jsx-a11y/no-autofocus
            autoFocus={index === 0}
            title={description && t(description)}
            onClick={() => {
              // The new card isn't in the page yet when this handler runs, so the focus gets a
              // function that looks for it later. The id must match the one that ProviderCard
              // gives its row.
              addProvider(type)
              setIsOpen(false)
              focusSoon(() => document.querySelector(`#settings-agent-${type} input`))
            }}
          >
            {saidOf(labels[type] ?? type)}
          </Button>
        )
      })}
      <IconButton
        of="close"
        size="sm"
        label={t('providers.closePicker')}
        tooltip={t('providers.hidePicker')}
        onClick={() => setIsOpen(false)}
      />
    </div>
  )
}
