import { connectionInitials } from '../../lib/connection-identity'
import { useCatalogue } from '../../state/connections/catalogue'
import { ConnectorLogo } from '../datavault/ConnectorLogo'

interface ConnectionLogoProps {
  readonly title: string
  readonly engine: string
  /** It has a colour in place of a picture. */
  readonly isCustom?: boolean
  readonly color?: string
  readonly size?: 'sm' | 'lg'
}

/** What a connection leads to, as a picture. */
export function ConnectionLogo({ title, engine, isCustom, color, size }: ConnectionLogoProps) {
  const service = useCatalogue().find(({ id }) => id === engine)
  if (isCustom) {
    return (
      <ConnectorLogo name={title} initials={connectionInitials(title)} color={color} size={size} />
    )
  }
  return (
    <ConnectorLogo
      name={title}
      logo={service?.logo}
      logoUrl={service?.logo_url}
      connector={engine}
      size={size}
    />
  )
}
