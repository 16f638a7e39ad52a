/*
 * Holds the actions that are seldom needed: reloading the preview and, for those who may edit,
 * deleting the artifact. In org mode there is no such menu at all.
 */
import { useTexts } from '../../../../lib/i18n'
import { Button, Icon, Menu } from '../../../../ui'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useOrgMode } from '../../../lib/feature-flags'
import { useArtifactActions } from '../actions'

export function MoreMenu({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { reload, remove } = useArtifactActions(artifact)
  if (useOrgMode()) return null
  // Only an outright false takes the right away: a record without capabilities, or without
  // canEdit, still offers deleting. The divider hangs on the same test, so it never ends the menu
  // alone.
  const canManage = artifact.capabilities?.['canEdit'] !== false
  return (
    <Menu
      ariaLabel={t('header.artifactActions')}
      tooltip={t('header.moreActions')}
      width={190}
      items={[
        {
          label: t('header.reloadPreview'),
          icon: <Icon of="reload" size={14} />,
          onClick: reload,
        },
        canManage && { divider: true },
        canManage && {
          label: t('common.delete'),
          icon: <Icon of="trash" size={14} />,
          danger: true,
          onClick: remove,
        },
      ]}
      trigger={
        <Button variant="subtle" size="sm" icon aria-label={t('header.moreActions')}>
          <Icon of="more" size={14} />
        </Button>
      }
    />
  )
}
