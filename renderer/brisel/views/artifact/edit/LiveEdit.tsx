import { useEffect, useState } from 'react'
import { useTexts, type Translate } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Icon, IconButton } from '../../../../ui'
import { plainTextOf } from '../../../lib/artifacts/html-visual-editor-document'
import { isDirty } from '../../../state/artifacts/workspace'
import { SIDE_PANEL_ID } from '../../../components/common/ModeRail'
import { useSession } from '../session'
import { SaveButtons } from './SaveButtons'
import type { BlockChange } from './block-changes'
import type { CanvasState } from './canvas'
import '../../../components/common/mode-rail.css'
import './edit.css'

/** What the person has changed in the artifact, and what becomes of it. */
export function LiveEditPanel() {
  const t = useTexts('artifacts')
  const { workspace, layers } = useSession()
  const { canvas, isSourceShown } = layers
  const { source } = useStore(workspace.state)
  const byLine = useStore(isSourceShown)
  const isPage = /\.html?$/i.test(source?.path ?? '')
  const toggleSource = () => {
    if (!byLine) canvas.finish()
    isSourceShown.set(!byLine)
  }
  return (
    <aside id={SIDE_PANEL_ID} className="artifact-side-panel" aria-label={t('layers.source')}>
      <header className="panel-head">
        <span className="grow">{t('layers.source')}</span>
        {isPage && (
          <Button variant="subtle" size="sm" onClick={toggleSource}>
            <Icon of={byLine ? 'edit' : 'code'} size={14} />
            {t(byLine ? 'htmlEditor.back' : 'htmlEditor.sourceCode')}
          </Button>
        )}
        <IconButton
          of="close"
          size="sm"
          label={t('liveEditPanel.close')}
          onClick={() => layers.toggle('source')}
        />
      </header>
      {isPage ? (
        <PageChanges isByLine={byLine} />
      ) : (
        <output className="panel-guide" data-alone>
          <b>{t('htmlEditor.editing')}</b>
          {source?.path}
        </output>
      )}
      <SaveActions />
    </aside>
  )
}

const KINDS = {
  Heading: 'heading',
  Paragraph: 'paragraph',
  'List item': 'listItem',
  'Button label': 'buttonLabel',
  Caption: 'caption',
  Text: 'text',
  '': 'text',
} as const

/** The frame speaks English. A name that the page itself gives a text stays as it is. */
const kindOf = (label: string, t: Translate<'artifacts'>): string =>
  Object.hasOwn(KINDS, label)
    ? t(`htmlEditor.elements.${KINDS[label as keyof typeof KINDS]}`)
    : label

function guidanceOf(state: CanvasState, t: Translate<'artifacts'>): string {
  const { error, syncing, selected, isReady, blockCount, mode } = state
  if (error) return error
  if (syncing) return t(syncing === 'own' ? 'htmlEditor.keepingPlace' : 'htmlEditor.syncingView')
  if (selected) return t('htmlEditor.selected', { label: kindOf(selected.label, t) })
  if (!isReady) return t('htmlEditor.preparing')
  if (blockCount === 0) return t('htmlEditor.noEditable')
  return t(mode === 'edit' ? 'htmlEditor.clickToEdit' : 'htmlEditor.mode.navigateGuidance')
}

function PageChanges({ isByLine }: { readonly isByLine: boolean }) {
  const t = useTexts('artifacts')
  const { canvas } = useSession().layers
  const state = useStore(canvas.state)
  const { changes, selected, error } = state
  return (
    <>
      {changes.length > 0 && (
        <div className="panel-body">
          <section aria-label={t('liveEditPanel.changes.title')}>
            <p className="panel-label">
              {t('liveEditPanel.changes.title')} · {changes.length}
            </p>
            {changes.map((change) => (
              <ChangeRow key={change.id} change={change} />
            ))}
          </section>
        </div>
      )}
      <output
        className="panel-guide"
        data-alone={changes.length === 0 || undefined}
        data-error={(error && !isByLine) || undefined}
      >
        {selected && !isByLine && <span className="panel-guide-dot" />}
        <b>{t(isByLine ? 'htmlEditor.htmlSource' : 'htmlEditor.editing')}</b>
        {isByLine ? t('htmlEditor.advancedMode') : guidanceOf(state, t)}
      </output>
    </>
  )
}

function ChangeRow({ change }: { readonly change: BlockChange }) {
  const t = useTexts('artifacts')
  const { canvas } = useSession().layers
  const label = kindOf(change.label, t)
  const text = plainTextOf(change.after) || t('liveEditPanel.changes.emptyText')
  const was = plainTextOf(change.before)
  return (
    <div className="change">
      <p className="change-second">{label}</p>
      <p>{text}</p>
      {was && <p className="change-second">{t('liveEditPanel.changes.was', { text: was })}</p>}
      <IconButton
        of="undo"
        size="sm"
        label={t('liveEditPanel.changes.undoNamed', { label, text })}
        tooltip={t('liveEditPanel.changes.undo')}
        onClick={() => canvas.undo(change)}
      />
    </div>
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
  const { workspace, layers } = useSession()
  const state = useStore(workspace.state)
  const isSaving = state.status === 'saving'
  const hasChanges = isDirty(state)
  const isJustSaved = useJustSaved(state.status === 'saved' && !hasChanges)
  const isSettled = !hasChanges && !isSaving
  useEffect(() => {
    if (isSettled) layers.canvas.settle()
  }, [layers, isSettled])
  if (isJustSaved) {
    return (
      <footer className="panel-foot">
        <output className="panel-saved">
          <Icon of="check" size={14} /> {t('revisionBar.saved')}
        </output>
      </footer>
    )
  }
  if (isSettled) return null
  return (
    <footer className="panel-foot">
      <SaveButtons size="sm" />
    </footer>
  )
}
