/*
 * Shows one window of lines from a file and turns the picked lines, or the whole file, into a
 * reference in the task's prompt draft. The window, the pick and the loading flag live in the hook
 * result passed as `opened`: clicks here call back into it, and the outcome returns as props.
 * Paging buttons appear only for a truncated file, and are disabled at the matching end and while
 * a read runs.
 */
import { useTexts } from '../../../lib/i18n'
import { useBriefly } from '../../../lib/use-briefly'
import { Button, Icon, IconButton } from '../../../ui'
import type { WorkspaceFileWindow } from '../../api/coding/operations/files'
import { mergePromptReferences } from '../composer/parts/references'
import { writeDraftReferences } from '../composer/task-draft'
import { FilePath } from '../session/view/facts'
import { buildFileMention, spanOf, type PickedLines } from './file-mention'
import { FileLines } from './FileLines'
import type { LookedIntoFile } from './use-open-file'
import './files.css'

const ADDED_SHOWS_MS = 1500

interface FileViewerProps {
  readonly taskId: string
  /**
   * Passed beside `opened` because `opened.file` can be null, while everything here needs a window
   * that is there.
   */
  readonly file: WorkspaceFileWindow
  readonly opened: LookedIntoFile
  readonly isOneOfSeveral: boolean
}

/** Some lines of a file, and what of them goes into the prompt. */
export function FileViewer({ taskId, file, opened, isOneOfSeveral }: FileViewerProps) {
  const t = useTexts('code')
  const { picked, isLoading } = opened
  const { line_start: start, line_end: end, line_count: total } = file
  const [isAdded, showAdded] = useBriefly(false)
  const add = () => {
    const mention = buildFileMention(file, picked, isOneOfSeveral)
    // The updater gets the references the draft holds at the moment of the click, so the mention
    // is merged with them instead of replacing them with a list of one.
    writeDraftReferences(taskId, (now) => mergePromptReferences(now, [mention]))
    showAdded(true, ADDED_SHOWS_MS)
  }
  return (
    <>
      <div className="files-bar">
        <Button variant="subtle" size="sm" onClick={opened.close}>
          <Icon of="chevLeft" size={12} />
          {t('filesPanel.backToFiles')}
        </Button>
        <FilePath path={file.path} />
        <span className="num">{t('filesPanel.lineWindow', { start, end, total })}</span>
      </div>
      <FileLines key={`${file.path} ${start}`} file={file} picked={picked} onPick={opened.pick} />
      <footer className="files-foot">
        <span>{usePickedLabel(picked)}</span>
        {file.truncated && (
          <nav aria-label={t('filesPanel.pagesAriaLabel')}>
            <IconButton
              of="chevLeft"
              size="sm"
              iconSize={14}
              label={t('filesPanel.previous')}
              disabled={start <= 1 || isLoading}
              onClick={opened.openPrevious}
            />
            <span className="num">
              {start}–{end}
            </span>
            <IconButton
              of="chevRight"
              size="sm"
              iconSize={14}
              label={t('filesPanel.next')}
              disabled={end >= total || isLoading}
              onClick={opened.openNext}
            />
          </nav>
        )}
        <Button variant="primary" size="sm" onClick={add}>
          <Icon of={isAdded ? 'check' : 'plus'} size={14} />
          {t('filesPanel.addToPrompt')}
        </Button>
      </footer>
    </>
  )
}

/**
 * A hook, since it calls `useTexts`, although it is called from inside the markup. That call has
 * to stay unconditional, outside the `file.truncated` branch.
 */
function usePickedLabel(picked: PickedLines | null): string {
  const t = useTexts('code')
  if (!picked) return t('filesPanel.wholeFile')
  // Puts an upward pick in order: anchor 240 and focus 232 read as 232 to 240.
  const [start, end] = spanOf(picked)
  return start === end
    ? t('filesPanel.selectedLine', { start })
    : t('filesPanel.selectedLines', { start, end })
}
