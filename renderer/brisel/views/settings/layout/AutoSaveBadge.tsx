/*
 * Shows how the automatic save of one setting goes, from the badge kept under its key. Without a
 * badge the output element stays in place but empty, so later words appear inside an existing live
 * region.
 */
import { useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import { useSaveBadge } from '../draft/auto-save'
import './layout.css'

/** How the saving of one field goes. */
export function AutoSaveBadge({ settingKey }: { readonly settingKey: string }) {
  const t = useTexts('settings')
  const badge = useSaveBadge(settingKey)
  return (
    <output
      className="save-badge"
      data-state={badge?.state}
      data-fading={badge?.fading || undefined}
    >
      {badge?.state === 'saved' && <Icon of="check" size={12} />}
      {badge && t(badge.state === 'error' ? 'autoSave.failed' : `autoSave.${badge.state}`)}
    </output>
  )
}
