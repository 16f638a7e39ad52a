import { useTexts } from '../../../../lib/i18n'
import { FormField, Input } from '../../../../ui'
import { STORED_KEY } from '../../../lib/settings/settings-model'
import { setDecisionKey, setDecisionUrl, useDecisionModel } from './decision-test'

const SAMPLE_ENDPOINT = 'https://decisions.example.com/v1'

interface DecisionFieldsProps {
  readonly urlLabel: string
  readonly keyLabel: string
  readonly onEdit: () => void
}

/** Where an organisation's own decision model is, and the key for it. A stored key is never shown. */
export function DecisionFields({ urlLabel, keyLabel, onEdit }: DecisionFieldsProps) {
  const t = useTexts('settingsTools')
  const { url, key } = useDecisionModel()
  const isStored = key === STORED_KEY
  return (
    <>
      <FormField label={urlLabel}>
        <Input
          type="url"
          spellCheck={false}
          placeholder={SAMPLE_ENDPOINT}
          value={url}
          onChange={(text) => {
            onEdit()
            setDecisionUrl(text)
          }}
        />
      </FormField>
      <FormField label={keyLabel}>
        <Input
          type="password"
          autoComplete="off"
          placeholder={isStored ? t('decisionModel.keySaved') : undefined}
          value={isStored ? '' : key}
          onChange={(text) => {
            onEdit()
            setDecisionKey(text)
          }}
        />
      </FormField>
    </>
  )
}
