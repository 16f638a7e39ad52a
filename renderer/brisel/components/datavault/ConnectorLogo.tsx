import { useState } from 'react'
import { cx, Icon, isIconName } from '../../../ui'
import './connector-logo.css'

export interface ConnectorLogoProps {
  readonly name: string
  /** Stand where there is neither picture nor icon; else the first letter does. */
  readonly initials?: string
  readonly logo?: string
  readonly logoUrl?: string
  /** The service's id. Without a picture of its own, it may have a mark. */
  readonly connector?: string
  readonly color?: string
  readonly size?: 'sm' | 'lg'
}

/** Whether a picture could be had, by its address. */
const pictures = new Map<string, boolean>()

/** The app brings the marks of many services, named by their ids. */
const markOf = (connector: string): string =>
  /^[a-z0-9_]+$/.test(connector) ? `${import.meta.env.BASE_URL}logos/${connector}.svg` : ''

/** A service's picture, else its icon, else its letter. */
export function ConnectorLogo(props: ConnectorLogoProps) {
  const { name, initials, logo, logoUrl = '', connector = '', color, size = 'lg' } = props
  const [, setSettled] = useState('')
  const iconSize = size === 'lg' ? 16 : 12
  const mark = logoUrl ? '' : markOf(connector)
  const picture = logoUrl || mark
  const isThere = pictures.get(picture)
  const settle = (isFound: boolean) => {
    pictures.set(picture, isFound)
    setSettled(picture)
  }
  return (
    <span className={cx('connector-logo', size)} style={color ? { color } : undefined} aria-hidden>
      {picture !== '' && isThere !== false && !(mark && isThere) && (
        <img
          src={picture}
          alt=""
          hidden={!isThere}
          onLoad={() => settle(true)}
          onError={() => settle(false)}
        />
      )}
      {isThere ? (
        mark && <span className="connector-mark" style={{ maskImage: `url("${mark}")` }} />
      ) : logo && isIconName(logo) ? (
        <Icon of={logo} size={iconSize} />
      ) : (
        (initials ?? String.fromCodePoint(name.trim().codePointAt(0) ?? 32).toUpperCase())
      )}
    </span>
  )
}
