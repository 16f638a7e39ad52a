/*
 * Gives access to the file through the actions that useArtifactActions hands out, where a missing
 * action means that the way is not open. In the desktop app this is a button for opening plus a
 * menu with the other ways; elsewhere it is a download button or nothing. A failed download is
 * told through the session's failure.
 */
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Button, Icon, IconButton, Menu } from '../../../../ui'
import { isLiveApp, type ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useArtifactActions } from '../actions'
import { useSession } from '../session'
import './head.css'

/** The ways to the file itself: its own program, its folder, a copy. */
export function OpenButton({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { failure } = useSession()
  const { openOutside, openFolder, download } = useArtifactActions(artifact)
  // Without a download the whole chain is skipped, the catch included, so this does nothing then.
  const save = () => void download?.().catch(() => failure.set(t('documentPreview.downloadFailed')))
  if (!host.isDesktop) {
    return (
      download && (
        <IconButton of="download" size="sm" label={t('documentPreview.download')} onClick={save} />
      )
    )
  }
  // Ways that are missing leave a falsy entry here, so the length says nothing. The menu is drawn
  // only if some entry is real.
  const items = [
    download && {
      label: t('documentPreview.download'),
      icon: <Icon of="download" size={14} />,
      onClick: save,
    },
    openFolder && {
      label: t(host.isMac() ? 'header.showInFinder' : 'header.showInFolder'),
      icon: <Icon of="openFolder" size={14} />,
      onClick: openFolder,
    },
  ]
  // The open button stays in place while it cannot be used, and can still take the focus. Only a
  // live app gets the hint about waiting.
  return (
    <span className="viewer-split">
      <Button
        variant="subtle"
        size="sm"
        disabled={!openOutside}
        focusableWhenDisabled
        title={!openOutside && isLiveApp(artifact) ? t('header.waitingForPort') : undefined}
        onClick={openOutside ?? undefined}
      >
        {t('documentPreview.open')}
      </Button>
      {items.some(Boolean) && (
        <Menu
          ariaLabel={t('header.openOptions')}
          tooltip={t('header.moreWaysToOpen')}
          width={190}
          items={items}
          trigger={
            <Button variant="subtle" size="sm" icon aria-label={t('header.moreWaysToOpen')}>
              <Icon of="chevDown" size={12} />
            </Button>
          }
        />
      )}
    </span>
  )
}
