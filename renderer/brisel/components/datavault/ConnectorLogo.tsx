import { useState } from 'react'
import { cx, Icon, isIconName } from '../../../ui'
import './connector-logo.css'

export interface ConnectorLogoProps {
  readonly name: string
  /** Stand where there is neither picture nor icon; else the first letter does. */
  readonly initials?: string
  readonly logo?: string
  readonly logoUrl?: string
  readonly color?: string
  readonly size?: 'sm' | 'lg'
}

/** Pictures that could not be had are not asked for again. */
const missing = new Set<string>()

/** A service's picture, else its icon, else its letter. */
export function ConnectorLogo(props: ConnectorLogoProps) {
  const { name, initials, logo, logoUrl = '', color, size = 'lg' } = props
  const [, setFailed] = useState('')
  const [loaded, setLoaded] = useState('')
  const iconSize = size === 'lg' ? 16 : 12
  return (
    <span className={cx('connector-logo', size)} style={color ? { color } : undefined} aria-hidden>
      {logoUrl !== '' && !missing.has(logoUrl) && (
        <img
          src={logoUrl}
          alt=""
          hidden={loaded !== logoUrl}
          onLoad={() => setLoaded(logoUrl)}
          onError={() => {
            missing.add(logoUrl)
            setFailed(logoUrl)
          }}
        />
      )}
      {(logoUrl === '' || loaded !== logoUrl) &&
        (logo && isIconName(logo) ? (
          <Icon of={logo} size={iconSize} />
        ) : (
          (initials ?? String.fromCodePoint(name.trim().codePointAt(0) ?? 32).toUpperCase())
        ))}
    </span>
  )
}
