/*
 * Renders three switches over a shared draft and hands each flip to onChange as a whole new draft;
 * nothing is kept here. The speed switch sets service_tier directly, because no other setting
 * hangs on it. Network and web search go through changeControls, which ties them together:
 * switching the search on also opens the network, and switching the network off ends the search.
 */
import { useTexts } from '../../../lib/i18n'
import { Switch } from '../../../ui'
import type { ControlsProps } from './AgentControls'
import { ControlRow } from './ControlRow'
import { changeControls } from './runtime-controls'

/** What the agent's commands may reach, and how fast the answers come. */
export function AccessControls({ draft, onChange }: ControlsProps) {
  const t = useTexts('code')
  // Choosing full access makes changeControls turn the network on, so its switch is locked
  // meanwhile and the text beside it says why.
  const isFree = draft.permission_mode === 'full_access'
  return (
    <>
      <ControlRow
        title={t('runtimeControls.fast.title')}
        about={t('runtimeControls.fast.description')}
      >
        <Switch
          aria-label={t('runtimeControls.fast.ariaLabel')}
          checked={draft.service_tier === 'priority'}
          onCheckedChange={(isFast) =>
            onChange({ ...draft, service_tier: isFast ? 'priority' : 'standard' })
          }
        />
      </ControlRow>
      <ControlRow
        title={t('runtimeControls.network.title')}
        about={t(`runtimeControls.network.${isFree ? 'includedWithFullAccess' : 'description'}`)}
      >
        <Switch
          aria-label={t('runtimeControls.network.title')}
          disabled={isFree}
          checked={draft.network_access}
          onCheckedChange={(isOn) => onChange(changeControls(draft, { network_access: isOn }))}
        />
      </ControlRow>
      <ControlRow
        title={t('runtimeControls.webSearch.title')}
        about={t('runtimeControls.webSearch.description')}
      >
        <Switch
          aria-label={t('runtimeControls.webSearch.title')}
          checked={draft.web_search}
          onCheckedChange={(isOn) => onChange(changeControls(draft, { web_search: isOn }))}
        />
      </ControlRow>
    </>
  )
}
