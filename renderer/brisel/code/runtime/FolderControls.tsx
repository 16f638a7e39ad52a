/*
 * Lists the extra folders of the draft, adds one through the host's folder picker and removes one
 * by its path. Both ways end in change, which passes on a new draft with a new array. A failure of
 * the picker is kept in local state, apart from the draft, and shows below the list.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { readable } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import { Button, IconButton } from '../../../ui'
import { FilePath } from '../session/view/facts'
import type { ControlsProps } from './AgentControls'
import { ControlRow } from './ControlRow'
import './runtime-controls.css'

/** Where the task may work beside its own folders. */
export function FolderControls({ draft, onChange }: ControlsProps) {
  const t = useTexts('code')
  const [error, setError] = useState('')
  const { additional_dirs: folders } = draft
  const change = (next: readonly string[]) => onChange({ ...draft, additional_dirs: next })
  const add = async () => {
    // Clears the message of an earlier attempt, so it does not stand beside a folder that was then
    // added.
    setError('')
    const answer = await host.pickCodeFolder()
    // The Set drops a folder that is already listed: with /a and /b there, picking /a leaves /a
    // and /b. Paths have to stay unique because each one is the React key of its row.
    if (answer.ok) change([...new Set([...folders, answer.path])])
    else if (!('cancelled' in answer)) {
      // An answer with a cancelled key ends quietly, since backing out of the picker is no error.
      setError(readable(answer.reason, t('runtimeControls.tryAgain')))
    }
  }
  return (
    <ControlRow
      title={t('runtimeControls.folders.title')}
      about={t('runtimeControls.folders.description')}
      more={
        (folders.length > 0 || error) && (
          <div className="control-folders">
            {folders.map((path) => (
              <div key={path}>
                <FilePath path={path} />
                <IconButton
                  of="close"
                  size="xs"
                  iconSize={12}
                  label={t('runtimeControls.folders.removeAriaLabel', { path })}
                  onClick={() => change(folders.filter((one) => one !== path))}
                />
              </div>
            ))}
            {error && (
              <p className="field-error" role="alert">
                {error}
              </p>
            )}
          </div>
        )
      }
    >
      <Button size="sm" onClick={() => void add()}>
        {t('runtimeControls.folders.add')}
      </Button>
    </ControlRow>
  )
}
