import { useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { Select } from '../../../../ui'
import type { ConnectionRef } from '../../../lib/turn/types'
import { setToolAccess } from '../../../state/data/connections'
import { type ToolAccess, toolAccessLabels, toolAccessOf } from '../connection-facts'
import { DrawerPart } from './parts'

interface ToolAccessChoiceProps {
  readonly connection: ConnectionRef
  readonly mode: unknown
  readonly isShared: boolean
  readonly onChanged: (mode: ToolAccess) => void
}

/** What the agent may do with a service's own tools. Acts at once. */
export function ToolAccessChoice(props: ToolAccessChoiceProps) {
  const { connection, mode, isShared, onChanged } = props
  const t = useTexts('library')
  const [saving, setSaving] = useState<ToolAccess | null>(null)
  const [error, setError] = useState('')
  const choose = async (next: ToolAccess) => {
    setSaving(next)
    setError('')
    try {
      await setToolAccess(connection, next)
      onChanged(next)
    } catch (failure) {
      setError(messageOf(failure))
    } finally {
      setSaving(null)
    }
  }
  const labels = toolAccessLabels(t)
  return (
    <DrawerPart
      title={t('connections.toolAccess.title')}
      intro={
        <>
          {t('connections.toolAccess.intro')} {isShared && t('skillModal.ownSharedChangeNote')}
        </>
      }
    >
      <Select
        width="calc(100% + 11px)"
        ariaLabel={t('connections.toolAccess.title')}
        value={saving ?? toolAccessOf(mode)}
        disabled={saving !== null}
        options={Object.entries(labels).map(([value, label]) => ({ value, label }))}
        onValueChange={(value) => void choose(toolAccessOf(value))}
      />
      {error && (
        <p className="field-error" role="alert">
          {error}
        </p>
      )}
    </DrawerPart>
  )
}
