import type { ComponentProps } from 'react'
import { useTexts } from '../../../lib/i18n'
import { COMMENT_SCHEME, isSafeLinkUrl, openSafeLink } from './links'

export function MarkdownLink({ href, children, title }: ComponentProps<'a'>) {
  const t = useTexts('chat')
  if (href?.startsWith(COMMENT_SCHEME)) return <span className="markdown-remark">{children}</span>
  if (!isSafeLinkUrl(href)) return <span title={t('markdown.linkBlocked')}>{children}</span>
  // Only a whole address leads anywhere outside the app.
  if (!/^[a-z][a-z\d+.-]*:/i.test(href)) return <span>{children}</span>
  return (
    <a
      href={href}
      title={title}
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
