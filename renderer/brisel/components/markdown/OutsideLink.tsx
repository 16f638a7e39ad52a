import type { ComponentProps } from 'react'
import { useTexts } from '../../../lib/i18n'
import { openSafeLink } from './links'

/** A link that opens outside the app. Its address must have been found safe. */
export function OutsideLink({
  href,
  children,
  ...rest
}: Pick<ComponentProps<'a'>, 'href' | 'title' | 'className' | 'children'>) {
  const t = useTexts('chat')
  return (
    <a
      {...rest}
      href={href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={(event) => {
        event.preventDefault()
        openSafeLink(href)
      }}
    >
      {children}
      <span className="unseen">{t('markdown.opensInNewWindow')}</span>
    </a>
  )
}
