import { useEffect, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Icon, IconButton } from '../../../../ui'
import { isDirty } from '../../../state/artifacts/workspace'
import { SIDE_PANEL_ID } from '../layers'
import { useSession } from '../session'
import './edit.css'

/** What the person has changed in the artifact, and what becomes of it. */
export function LiveEditPanel() {
  const t = useTexts('artifacts')
  const { workspace, toggleLayer } = useSession()
  const { source } = useStore(workspace.state)
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.source')}>
      <header className="panel-head">
        <span className="grow">{t('layers.source')}</span>
        <IconButton
          of="close"
          size="sm"
          label={t('liveEditPanel.close')}
          onClick={() => toggleLayer('source')}
        />
      </header>
      <div className="panel-body" />
      <output className="panel-guide">
        <b>{t('htmlEditor.editing')}</b>
        {source?.path}
      </output>
      <SaveActions />
    </aside>
  )
}

const SAVED_MS = 2000

/** Whether a save has just ended with nothing left to save. */
function useJustSaved(isSaved: boolean): boolean {
  const [isOver, setIsOver] = useState(true)
  const [was, setWas] = useState(isSaved)
  if (was !== isSaved) {
    setWas(isSaved)
    setIsOver(!isSaved)
  }
  useEffect(() => {
    if (isOver) return
    const timer = setTimeout(() => setIsOver(true), SAVED_MS)
    return () => clearTimeout(timer)
  }, [isOver])
  return isSaved && !isOver
}

function SaveActions() {
  const t = useTexts('artifacts')
  const { workspace } = useSession()
  const state = useStore(workspace.state)
  const isSaving = state.status === 'saving'
  const hasChanges = isDirty(state)
  const isJustSaved = useJustSaved(state.status === 'saved' && !hasChanges)
  if (isJustSaved) {
    return (
      <footer className="panel-foot">
        <output className="panel-saved">
          <Icon of="check" size={14} /> {t('revisionBar.saved')}
        </output>
      </footer>
    )
  }
  if (!hasChanges && !isSaving) return null
  return (
    <footer className="panel-foot">
      <Button variant="subtle" size="sm" disabled={isSaving} onClick={workspace.discard}>
        {t('revisionBar.discard')}
      </Button>
      <Button
        variant="primary"
        size="sm"
        busy={isSaving}
        title={t('revisionBar.saveTooltip')}
        onClick={() => void workspace.save()}
      >
        <Icon of="save" size={14} />
        {t(isSaving ? 'revisionBar.saving' : 'revisionBar.save')}
      </Button>
    </footer>
  )
}
