/*
 * Offers the ways to connect and reports the picked one through onPick. The first method marked as
 * recommended becomes a big button with its help below, and the rest go into a folded list;
 * without such a method, the whole list stands open under a short prompt. While busy is set, the
 * picking buttons are disabled, though the help stays usable.
 */
import { useTexts } from '../../../lib/i18n'
import { Badge, Collapsible } from '../../../ui'
import {
  connectorOf,
  type DataVaultForm,
  type DataVaultMethod,
  isOneClick,
  recommendedFirst,
  visibleMethods,
} from '../../lib/data-vault/form'
import { providerLabel } from '../../lib/data-vault/provider'
import { ConnectorLogo } from './ConnectorLogo'
import { HowTo } from './HowTo'
import './datavault.css'

export interface MethodChooserProps {
  readonly form: DataVaultForm
  readonly busy: boolean
  readonly onPick: (method: DataVaultMethod) => void
}

/** How to connect, with the easiest way before all others. */
export function MethodChooser({ form, busy, onPick }: MethodChooserProps) {
  const t = useTexts('library')
  const methods = recommendedFirst(visibleMethods(form))
  const hero = methods.find(({ recommended }) => recommended === true)
  // Compares by identity, so a second recommended method stays in the list, with its badge.
  // Without a hero nothing equals undefined, and the list keeps every method.
  const others = methods.filter((method) => method !== hero)
  const list = (
    <ul className="vault-methods">
      {others.map((method) => (
        <MethodRow key={method.id} method={method} busy={busy} onPick={onPick} />
      ))}
    </ul>
  )
  if (!hero) {
    return (
      <>
        <p>{t('dataVault.pickMethod')}</p>
        {list}
      </>
    )
  }
  // When the hero is the sole method, others is empty and the folded part is left out, rather than
  // opening on nothing.
  return (
    <>
      <Hero form={form} method={hero} busy={busy} onPick={onPick} />
      <HowTo
        className="is-below"
        name={hero.label ?? hero.id}
        text={hero.how_to}
        url={hero.help_url}
      />
      {others.length > 0 && (
        <Collapsible
          className="vault-others"
          title={t('dataVault.otherOptions', { provider: providerLabel(form) })}
        >
          {list}
        </Collapsible>
      )}
    </>
  )
}

function Hero({ form, method, busy, onPick }: MethodChooserProps & { method: DataVaultMethod }) {
  const t = useTexts('library')
  const provider = providerLabel(form)
  // A one-click method gets a caption that names the provider, and its own label and description
  // are left aside. For the others an empty label falls back to the id.
  const byConsent = isOneClick(method.id)
  const caption = byConsent
    ? t('dataVault.hero.authorize', { provider })
    : method.label || method.id
  const helper = byConsent ? t('dataVault.hero.helper', { provider }) : method.description
  return (
    <button type="button" className="vault-hero" disabled={busy} onClick={() => onPick(method)}>
      <ConnectorLogo
        name={provider}
        logo={form.logo}
        logoUrl={form.logo_url}
        connector={connectorOf(form)}
        color={form.logo_color}
      />
      <b>{busy ? t('datasource.working') : caption}</b>
      {!busy && helper && <span>{helper}</span>}
    </button>
  )
}

interface MethodRowProps extends Omit<MethodChooserProps, 'form'> {
  readonly method: DataVaultMethod
}

function MethodRow({ method, busy, onPick }: MethodRowProps) {
  const t = useTexts('library')
  const { id, label = id, description, recommended } = method
  return (
    <li className="vault-method">
      <button type="button" disabled={busy} onClick={() => onPick(method)}>
        {label}
      </button>
      {recommended && <Badge>{t('dataVault.recommended')}</Badge>}
      <HowTo name={label} text={method.how_to} url={method.help_url} />
      {description && <span>{description}</span>}
    </li>
  )
}
