import type { ReactNode } from 'react'
import { OutsideLink } from '../../../components/markdown/OutsideLink'
import { safeWebLink } from '../../links/web-links'
import './delivery.css'

interface SafeExternalLinkProps {
  readonly to: string | undefined
  readonly className?: string
  readonly children: ReactNode
}

/** What a service calls its page. Plain text where the address is that of something else. */
export function SafeExternalLink({ to, className, children }: SafeExternalLinkProps) {
  const href = safeWebLink(to)
  return href === undefined ? (
    <span className={className} aria-disabled="true">
      {children}
    </span>
  ) : (
    <OutsideLink href={href} className={className}>
      {children}
    </OutsideLink>
  )
}
