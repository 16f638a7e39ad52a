/*
 * Draws the line that tells which revision is open and how it stands, all of it read from the
 * workspace state of the session. Without a source it is an empty placeholder, a reason or
 * nothing. With one it shows number and state, the save buttons where they are needed, and a list
 * of revisions that leads to a comparison.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon, Select } from '../../../../ui'
import { isDirty, type WorkspaceState } from '../../../state/artifacts/workspace'
import { SaveButtons } from '../edit/SaveButtons'
import { useCapabilities, useSession } from '../session'
import './head.css'

/**
 * The order matters: saving and conflict are asked first, because text may be unsaved during both
 * and would read as merely unsaved. For instance, a conflict with typed changes gives
 * 'revisionBar.conflict'.
 */
function stateKey(state: WorkspaceState) {
  if (state.status === 'saving') return 'revisionBar.saving'
  if (state.status === 'conflict') return 'revisionBar.conflict'
  if (isDirty(state)) return 'revisionBar.unsaved'
  return state.status === 'saved' ? 'revisionBar.saved' : 'revisionBar.upToDate'
}

/** The title's second line: which version this is, how it stands, and the way to the others. */
export function RevisionBar() {
  const t = useTexts('artifacts')
  const { workspace, layers } = useSession()
  // Whoever edits has the buttons there.
  const isEditing = useStore(layers.shown) === 'source'
  const { canEdit } = useCapabilities()
  const state = useStore(workspace.state)
  const { source, status, access } = state
  if (!source) {
    // The title above it need not move when it comes.
    if (status === 'loading') return <div className="revision" />
    // Loading is dealt with above. Any other state without a source stays silent, unless it is
    // unsupported and gives a reason.
    const isTold = status === 'unsupported' && access.reason !== ''
    return isTold ? <output className="revision-state cut">{access.reason}</output> : null
  }
  const { revision, revisions } = source
  // A revision without a number becomes 0, which reads as a plain draft below.
  const number = revision.number ?? 0
  const ready = canEdit === false ? 'view-only' : 'ready'
  // Conflict wins over dirty, as in stateKey, and both win over view-only.
  const look = status === 'conflict' ? 'conflict' : isDirty(state) ? 'dirty' : ready
  return (
    <div className="revision" data-status={look}>
      <span>{number ? t('revisionBar.draftRevision', { number }) : t('revisionBar.draft')}</span>
      <output className="revision-state">
        {canEdit === false ? t('revisionBar.viewOnly') : t(stateKey(state))}
      </output>
      {canEdit !== false && isDirty(state) && !isEditing && <SaveButtons size="xxs" />}
      {revisions.length > 1 && (
        <Select
          variant="quiet"
          ariaLabel={t('revisionBar.compare')}
          leading={<Icon of="history" size={12} />}
          placeholder={t('revisionBar.history')}
          value={null}
          menuMinWidth={340}
          options={revisions.map(({ id, number: version = 0, summary = '' }) => {
            // The open revision stays in the list but cannot be chosen, as comparing it with
            // itself would show nothing. The value is fixed at null, so a choice starts a
            // comparison and is not kept as a selection.
            const current = id === revision.id ? 'yes' : 'no'
            const label = t('revisionBar.option', { number: version, summary, current })
            return { value: id, label, title: label, disabled: id === revision.id }
          })}
          onValueChange={(id) => void workspace.compareWith(id)}
        />
      )}
    </div>
  )
}
