/*
 * Draws the row for the image model. The draft's imageModels decide between a menu, an explanatory
 * note and nothing at all. The menu shows the drafted model or the catalog's default, writes a
 * choice back to the draft as imageModel and puts a hint below if that model can't answer.
 */
import { textOf } from '../../../../../shared/json'
import { HOSTED_PROVIDER } from '../../../../../shared/hosted/hosted-provider'
import { useTexts } from '../../../../lib/i18n'
import { Tooltip } from '../../../../ui'
import { ModelPicker } from '../../../components/model-picker/ModelPicker'
import { useOrgMode } from '../../../lib/feature-flags'
import { buildModelOptions } from '../../../lib/models/model-options'
import { imageModelOrDefault, modelSelectState } from '../../../lib/settings/provider-roles'
import { modelFacts } from '../../../lib/settings/role-rows'
import { setSetting, useDrafted } from '../draft/settings-draft'
import { SettingsRow } from '../layout/SettingsSectionCard'
import { ModelAvailabilityHint } from './ModelAvailabilityHint'
import { useModelRefresh } from './use-model-refresh'
import { useIsHostedConnected } from './use-provider'
import '../layout/layout.css'
import './roles.css'

export function ImageModelRow() {
  const t = useTexts('settings')
  const isOrganization = useOrgMode()
  const isHosted = useIsHostedConnected()
  // A draft without the list counts as one with an empty list.
  const offered = useDrafted(({ imageModels = [] }) => imageModels)
  const words = { title: t('agent.roles.image'), subtitle: t('agent.roles.imageSubtitle') }
  // Offered models come first: with at least one the menu appears, also in an organization or
  // without a hosted connection.
  if (offered.length > 0) {
    return (
      <SettingsRow wide {...words}>
        <ImageModelMenu offered={offered} />
      </SettingsRow>
    )
  }
  // The note says what has to be connected. It is left out for an organization and for those who
  // are connected already, even though they have no models to choose from.
  if (isOrganization || isHosted) return null
  return (
    <SettingsRow wide {...words}>
      <p className="setting-note">{t('agent.imageModelNeedsVerdile')}</p>
    </SettingsRow>
  )
}

function ImageModelMenu({ offered }: { readonly offered: readonly string[] }) {
  const t = useTexts('settings')
  // Image models are refreshed through the hosted provider, whatever provider the other roles use.
  const refresh = useModelRefresh(HOSTED_PROVIDER)
  const facts = useDrafted(modelFacts)
  // The default is only shown here. The draft's imageModel stays as it is until somebody picks
  // one.
  const model = useDrafted(({ imageModel, imageModelDefault: catalogDefault }) =>
    imageModelOrDefault(textOf(imageModel), { catalogDefault }),
  )
  const saved = { saved: model, offered, allowsCustom: false }
  // There is no typing of own ids here, so the model has to come from the list. A saved one that
  // is no longer offered is left to modelSelectState, which decides whether to show it as stale
  // and what the menu selects.
  const { showStalePin: showStale, selectValue } = modelSelectState(saved)
  const options = { ...facts, savedId: model, ids: offered, allowCustom: false, showStale }
  return (
    <div className="role">
      <Tooltip content={t('agent.imageModelHint')} side="top">
        <ModelPicker
          variant="field"
          className="role-model"
          ariaLabel={t('agent.roles.image')}
          leading={<span className="select-prefix">{t('agent.modelLabel')}</span>}
          options={buildModelOptions(options)}
          value={selectValue}
          onValueChange={(id) => setSetting('imageModel', id)}
          {...refresh}
        />
      </Tooltip>
      <ModelAvailabilityHint model={model} />
    </div>
  )
}
