/*
 * Draws one file of the diff as a row that folds open. The open state is held here and not by the
 * browser, so the patch and the tools below it exist only while the row is open. Lines picked in
 * the patch are kept in FileChanges, which names them to FileReview and puts them into the prompt
 * when a note is sent to the agent.
 */
import { memo, useState, type MouseEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { Icon } from '../../../../ui'
import type { CodeDiffFile } from '../../../api/coding/records/review'
import { DiffPatchView } from '../../session/diffs/DiffPatchView'
import { selectionLabel, type DiffSelection } from '../../session/diffs/selection'
import { hunksOf } from '../../session/diffs/unified-diff'
import { FilePath, LineCounts } from '../../session/view/facts'
import { askAgent } from '../requests'
import { isDelivered } from '../task-folders'
import { FileReview } from './FileReview'
import { reviewNotePrompt } from './note-prompt'
import './changes.css'

interface DiffFileProps {
  readonly taskId: string
  readonly file: CodeDiffFile
  readonly folderName: string
  readonly opensAtOnce: boolean
  /** The task works in the person's own folder. */
  readonly editsOriginal: boolean
}

/** One changed file. What is in it is drawn once somebody opens it. */
export const DiffFile = memo(function DiffFile(props: DiffFileProps) {
  const { file, opensAtOnce } = props
  // opensAtOnce counts only on the first render; a later change of it neither opens nor closes the
  // row.
  const [isOpen, setIsOpen] = useState(opensAtOnce)
  const toggle = (event: MouseEvent) => {
    // The browser would open it before there is anything in it.
    event.preventDefault()
    setIsOpen(!isOpen)
  }
  // Spaces around the status are cut off, and a blank one is shown as M.
  return (
    <details className="review-file" open={isOpen}>
      {/* A summary takes the keys of a button by itself. */}
      {/* oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions */}
      <summary onClick={toggle}>
        <span className="review-file-status">{file.status.trim() || 'M'}</span>
        <FilePath path={file.path} />
        <LineCounts {...file} />
        <Icon of="chevRight" size={12} />
      </summary>
      {isOpen && <FileChanges {...props} />}
    </details>
  )
})

function FileChanges({ taskId, file, folderName, editsOriginal }: DiffFileProps) {
  const t = useTexts('code')
  // Lost when the row is closed, because this component is unmounted then. The text of a note
  // outlasts that, since FileReview keeps it elsewhere.
  const [selection, setSelection] = useState<DiffSelection | null>(null)
  // A file without a patch gets a sentence instead, and nothing can be picked in it. Files that
  // are not delivered can be read but get no tools. The picked lines have two names:
  // selectionLabel makes the one on the page, while selection.label goes into the prompt, which is
  // in English.
  return (
    <>
      {file.patch ? (
        <DiffPatchView patch={hunksOf(file.patch)} onSelectionChange={setSelection} />
      ) : (
        <p className="review-file-note">
          {t(file.binary ? 'reviewFileCard.binary' : 'reviewFileCard.noTextualDiff')}
        </p>
      )}
      {isDelivered(file) && (
        <FileReview
          taskId={taskId}
          file={file}
          selectionLabel={selection ? selectionLabel(selection) : ''}
          editsOriginal={editsOriginal}
          onNote={(note) =>
            askAgent(taskId, reviewNotePrompt(file, folderName, note, selection?.label))
          }
        />
      )}
    </>
  )
}
