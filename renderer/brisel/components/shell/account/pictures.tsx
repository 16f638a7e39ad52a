import { useState, type ReactNode } from 'react'
import { dataImage, safeBrandingUrl } from '../../../../lib/look/org-branding'
import { userInitials, type CurrentUser } from '../../../lib/account/user'
import './account.css'

interface PictureProps {
  readonly url: string | null | undefined
  readonly className: string
  readonly size: number
  /** Stands for the picture where there is none, or while it does not come. */
  readonly children: ReactNode
}

function Picture({ url, className, size, children }: PictureProps) {
  const [failed, setFailed] = useState<string | null>(null)
  if (!url || url === failed) return children
  return (
    <img
      className={className}
      src={url}
      width={size}
      height={size}
      alt=""
      referrerPolicy="no-referrer"
      onError={() => setFailed(url)}
    />
  )
}

export function UserAvatar({ user }: { readonly user: CurrentUser }) {
  return (
    <Picture url={user.picture} className="avatar" size={20}>
      <span className="avatar" aria-hidden="true">
        {userInitials(user)}
      </span>
    </Picture>
  )
}

interface OrgIconProps {
  readonly iconUrl: string | null | undefined
  readonly label: string
  readonly size?: number
  /** Whether its initial stands for an organisation without an icon. */
  readonly fallback?: boolean
}

export function OrgIcon({ iconUrl, label, size = 16, fallback = true }: OrgIconProps) {
  const initial = Array.from(label.trim())[0]?.toLocaleUpperCase() ?? '?'
  return (
    <Picture url={dataImage(iconUrl) ?? safeBrandingUrl(iconUrl)} className="org-icon" size={size}>
      {fallback && (
        <span className="org-icon" style={{ width: size, height: size }} aria-hidden="true">
          {initial}
        </span>
      )}
    </Picture>
  )
}
