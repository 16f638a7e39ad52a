/*
 * Tells people in organisation mode where connectors that the cloud lacks can be had, with a link
 * that records the click and opens the desktop download outside the page.
 */
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Callout } from '../../../../ui'
import type { ConnectorEntry } from '../../../api/connections/connectors'
import { desktopDownloadUrl, trackDesktopOfferDownloadClicked } from '../../../lib/analytics'
import { useOrgMode } from '../../../lib/feature-flags'

/** An organisation's page can't connect all of them yet. It says what can. */
export function DesktopNote({ entries }: { readonly entries: readonly ConnectorEntry[] }) {
  const t = useTexts('library')
  const isOrgMode = useOrgMode()
  // Only an explicit `false` counts as lacking. For an empty list `every` is true, so nothing
  // shows before there are entries.
  if (!isOrgMode || entries.every((entry) => entry.cloud_available !== false)) return null
  const link = t('connectorPicker.cloudNote.link')
  // Not reached in the mobile shell, where the link's words stand as plain text.
  const download = () => {
    trackDesktopOfferDownloadClicked('connector', 'connector_note', null)
    void host.openExternal(desktopDownloadUrl('connector'))
  }
  return (
    <Callout>
      {t('connectorPicker.cloudNote.before')}{' '}
      {host.isMobileShell ? (
        link
      ) : (
        <button type="button" className="link" onClick={download}>
          {link}
        </button>
      )}
      {t('connectorPicker.cloudNote.after')}
    </Callout>
  )
}
