import { useState } from 'react'
import { cx, Icon, isIconName } from '../../../ui'
import './connector-logo.css'

export interface ConnectorLogoProps {
  readonly connectorId?: string
  /** Its letter stands where there is neither picture nor icon. */
  readonly name: string
  readonly logo?: string
  readonly logoUrl?: string
  readonly color?: string
  readonly size?: 'sm' | 'lg'
}

/** A service's picture, else its icon, else its letter. */
export function ConnectorLogo(props: ConnectorLogoProps) {
  const { name, logo, logoUrl, color, size = 'lg' } = props
  const [failed, setFailed] = useState<string | null>(null)
  return (
    <span className={cx('connector-logo', size)} style={color ? { color } : undefined} aria-hidden>
      {logoUrl && failed !== logoUrl ? (
        <img src={logoUrl} alt="" onError={() => setFailed(logoUrl)} />
      ) : logo && isIconName(logo) ? (
        <Icon of={logo} size={size === 'lg' ? 16 : 12} />
      ) : (
        String.fromCodePoint(name.trim().codePointAt(0) ?? 32).toUpperCase()
      )}
    </span>
  )
}
