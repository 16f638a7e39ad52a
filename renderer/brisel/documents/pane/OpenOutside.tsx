import { type JsonRecord, textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { messageOf, readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { IconButton } from '../../../ui'
import { openLocalFile } from '../../api/artifacts'
import type { DocNotices } from './notices'

interface OpenOutsideProps {
  /** Empty while it is not shared. */
  readonly publishedUrl: string
  readonly card: JsonRecord | null
  /** Settles when the page holds everything that was typed. */
  readonly saved: () => Promise<void>
  readonly notices: DocNotices
}

/** Shows the document as the page that others see, or that lies on this machine. */
export function OpenOutside({ publishedUrl, card, saved, notices }: OpenOutsideProps) {
  const t = useTexts('docs')
  const page = host.isWeb ? '' : textOf(card?.['htmlPath'])
  const open = async () => {
    try {
      await saved()
      if (publishedUrl) {
        await host.openExternal(publishedUrl)
        return
      }
      const opened = await openLocalFile(page)
      if (!opened.ok) notices.warn(readable(opened.reason, t('notice.openPageFailed')))
    } catch (error) {
      notices.warn(messageOf(error, t('notice.openInBrowserFailed')))
    }
  }
  const label = t(publishedUrl ? 'pane.openSharedPage' : 'pane.openInBrowser')
  const canOpen = Boolean(publishedUrl || page)
  return (
    <IconButton
      of="externalLink"
      size="sm"
      label={label}
      tooltip={canOpen ? label : t('pane.shareToOpen')}
      disabled={!canOpen}
      focusableWhenDisabled
      onClick={() => void open()}
    />
  )
}
