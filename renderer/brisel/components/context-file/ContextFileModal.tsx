/*
 * Loads a file's content, shows it, and swaps the view for a text field while there is a draft.
 * Whether someone is editing is not a flag of its own: it follows from the draft being non-null,
 * and the body, the delete line and the footer all read it. Saving merges the draft with what is
 * stored at that moment, then puts the merged text back as the content, so the view needs no
 * second load. Closing the dialog and cancelling the edit both pass through the same question
 * about unsaved changes, while a removal closes without it.
 */
import { useEffect, useState } from 'react'
import { keepTextDraft, keptTextDraft } from '../../../lib/drafts/text-drafts'
import { useTexts } from '../../../lib/i18n'
import { mergeWritten } from '../../../lib/merge-changes'
import { useAct } from '../../../lib/use-act'
import {
  Button,
  Callout,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
  Textarea,
  Tooltip,
} from '../../../ui'
import { whenRefused } from '../../api/core'
import { confirm, type DialogProps } from '../../state/dialogs'
import { ResourceAttribution } from '../collection/ResourceAttribution'
import { confirmDiscard } from '../common/confirm-discard'
import type { ContextFile } from './context-file'
import { FileActions, FileView } from './FileView'
import { loadContent, type FileContent } from './load-content'
import './context-file.css'

interface ContextFileModalProps extends DialogProps {
  readonly file: ContextFile
  /** After it was saved or deleted. */
  readonly onChanged?: () => void
}

/** Shows one file, or a text of the agent's own, and lets people change it. */
export function ContextFileModal({ open, onClose, file, onChanged }: ContextFileModalProps) {
  const t = useTexts('projects')
  const [content, setContent] = useContent(file)
  // Runs with the merged text, which can differ from what was typed when the file changed in the
  // meantime.
  const editing = useEditing(file, content, (text) => {
    setContent({ kind: 'text', text })
    onChanged?.()
  })
  // Calls onClose directly and not close, since a removed file leaves no changes to ask about.
  const removing = useRemoving(file, () => {
    onChanged?.()
    onClose()
  })
  // Locks the field and the delete button and stops dismissal while a save or removal runs. Text
  // typed during a save would be lost, because leave clears the draft afterwards.
  const isBusy = editing.isSaving || removing.isBusy
  const close = async () => {
    if (await editing.mayGo()) onClose()
  }
  // These two kinds get the large size and no height limit of their own; others, and a file still
  // loading, get the medium one.
  const isDocument = content?.kind === 'document' || content?.kind === 'page'
  return (
    <Modal
      open={open}
      onClose={() => void close()}
      dismissible={!isBusy}
      size={isDocument ? 'lg' : 'md'}
      maxHeight={isDocument ? undefined : 'min(720px, 88vh)'}
    >
      <ModalHeader title={file.title} subtitle={file.subtitle} onClose={() => void close()} />
      <ModalBody>
        <div className="context-file" data-kind={content?.kind}>
          {(editing.error || removing.error) && (
            <Callout variant="danger">{editing.error || removing.error}</Callout>
          )}
          {file.note && <p className="context-file-note">{file.note}</p>}
          <ResourceAttribution resource={file.resource} className="context-file-note" />
          {file.save && !file.canEdit && (
            <p className="context-file-note">{t('contextFileModal.readOnly')}</p>
          )}
          {editing.draft === null ? (
            <FileView file={file} content={content} onFail={setContent} />
          ) : (
            <Textarea
              ref={focusField}
              variant="mono"
              className="context-file-text"
              aria-label={file.title}
              spellCheck={false}
              placeholder={file.placeholder}
              disabled={isBusy}
              value={editing.draft}
              onChange={editing.setDraft}
            />
          )}
        </div>
      </ModalBody>
      {file.remove && content && editing.draft === null && (
        <DeleteLine canDelete={file.canDelete} isBusy={isBusy} onDelete={removing.ask} />
      )}
      <Footer {...{ file, content, editing }} onClose={() => void close()} />
    </Modal>
  )
}

/**
 * Stands outside the component so that the ref stays the same function. A new one on each render
 * would be called again by React and pull the focus back to the field.
 */
const focusField = (field: HTMLTextAreaElement | null): void => field?.focus()

/** Null while it is read. */
function useContent(file: ContextFile) {
  const [content, setContent] = useState<FileContent | null>(null)
  // Loads again whenever the file object changes, even if it describes the same file, so callers
  // should keep its identity stable while the dialog is open.
  useEffect(() => {
    const leaving = new AbortController()
    const load = async () => {
      const next = await loadContent(file, leaving.signal)
      // The load may still finish after the abort; without this check, the content of the former
      // file could replace that of the next.
      if (!leaving.signal.aborted) setContent(next)
    }
    void load()
    return () => leaving.abort()
  }, [file])
  return [content, setContent] as const
}

/**
 * Derives the draft from three sources, in this order: what was typed here, a draft kept from
 * earlier, and an empty text for unwritten instructions. Null from all three means that the file
 * is just shown.
 */
function useEditing(
  file: ContextFile,
  content: FileContent | null,
  onSaved: (text: string) => void,
) {
  const t = useTexts('projects')
  // Null means nothing was typed, whereas an empty string is a draft in which everything was
  // deleted.
  const [typed, setTyped] = useState<string | null>(null)
  // Without it, leaving would open the editor again at once, from the kept draft or because the
  // instructions are still empty.
  const [wasLeft, setWasLeft] = useState(false)
  const { isBusy: isSaving, error, setError, run } = useAct()
  const text = content?.kind === 'text' ? content.text : null
  // Instructions that nobody has written yet wait to be written.
  const isUnwritten = text?.trim() === '' && file.resource !== undefined && file.canEdit
  // Memories of several projects have the same title.
  const draftName = `file ${file.localPath ?? file.url ?? `${file.subtitle ?? ''} ${file.title}`}`
  // A draft is taken up without a click only once the text is loaded, if it can be saved and the
  // person has not left the editor before.
  const mayGoOn = text !== null && file.save !== undefined && !wasLeft
  const written = typed ?? (mayGoOn ? keptTextDraft(draftName, text) : null)
  // Editable instructions that hold just "\n" open as an empty field; a file with a text and no
  // kept draft gives null and stays a view.
  const draft = written ?? (mayGoOn && isUnwritten ? '' : null)
  // Stores each change along with the text it started from.
  const write = (next: string | null) => {
    setTyped(next)
    keepTextDraft(draftName, text ?? '', next)
  }
  const leave = () => {
    write(null)
    setWasLeft(true)
    setError('')
  }
  const save = () =>
    run(async () => {
      // Merges from three texts: the one loaded at the start, the one stored now, and the draft.
      // If reading or saving throws, leave is not reached, so the draft stays in the field.
      const merged = mergeWritten(text ?? '', await readNow(file), draft ?? '')
      await file.save?.(merged)
      onSaved(merged)
      leave()
    }, t('contextFileModal.couldNotSave'))
  // Sets the state without storing a draft, so opening the editor and typing nothing leaves none
  // behind.
  const begin = () => setTyped(text ?? '')
  // Answers whether the editor may be left, and drops the kept draft if so. It compares written
  // and not draft: instructions that opened empty by themselves have null there and raise no
  // question, nor does a text that was changed and then changed back.
  const mayGo = async () => {
    const isChanged = written !== null && written !== (text ?? '')
    if (isChanged && !(await confirmDiscard())) return false
    keepTextDraft(draftName, text ?? '', null)
    return true
  }
  const cancel = async () => {
    if (await mayGo()) leave()
  }
  return { draft, setDraft: write, begin, cancel, mayGo, save, isSaving, error }
}

/** The agent may have written there since it was opened. Who saves what was deleted makes it again. */
const readNow = async (file: ContextFile): Promise<string> =>
  whenRefused([404], '', file.readText?.() ?? Promise.resolve(''))

/**
 * Asks first, then removes. onRemoved follows only when the removal has succeeded; after a failure
 * the dialog stays open and shows the error.
 */
function useRemoving(file: ContextFile, onRemoved: () => void) {
  const t = useTexts('projects')
  const { isBusy, error, run } = useAct()
  const ask = async () => {
    const isSure = await confirm({
      title: t('contextFileModal.deleteConfirm.title', {
        name: file.title || t('contextFileModal.thisFile'),
      }),
      message: t('contextFileModal.deleteConfirm.message'),
      confirmLabel: t('contextFileModal.delete'),
      destructive: true,
    })
    if (!isSure) return
    await run(async () => {
      await file.remove?.()
      onRemoved()
    }, t('contextFileModal.couldNotDelete'))
  }
  return { ask: () => void ask(), isBusy, error }
}

interface DeleteLineProps {
  readonly canDelete: boolean
  readonly isBusy: boolean
  readonly onDelete: () => void
}

/**
 * Stays visible without the permission, and the button keeps its focus when disabled, so that the
 * tooltip with the reason can be reached by keyboard.
 */
function DeleteLine({ canDelete, isBusy, onDelete }: DeleteLineProps) {
  const t = useTexts('projects')
  return (
    <div className="context-file-delete">
      <span className="grow">{t('contextFileModal.deletePermanently')}</span>
      <Tooltip content={canDelete ? undefined : t('contextFileModal.noDeletePermission')}>
        <Button
          variant="danger"
          size="sm"
          disabled={isBusy || !canDelete}
          focusableWhenDisabled
          onClick={onDelete}
        >
          {t('contextFileModal.delete')}
        </Button>
      </Tooltip>
    </div>
  )
}

interface FooterProps {
  readonly file: ContextFile
  readonly content: FileContent | null
  readonly editing: ReturnType<typeof useEditing>
  readonly onClose: () => void
}

/**
 * Offers cancel and save during an edit, otherwise close and whatever suits the content: editing
 * for a text, ways to the whole file for other kinds, and neither while it loads or after it
 * failed.
 */
function Footer({ file, content, editing, onClose }: FooterProps) {
  const t = useTexts('projects')
  const { draft, isSaving } = editing
  if (draft !== null) {
    return (
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isSaving} onClick={() => void editing.cancel()}>
            {t('contextFileModal.cancel')}
          </Button>
        }
      >
        <Button variant="primary" busy={isSaving} onClick={() => void editing.save()}>
          {t(isSaving ? 'contextFileModal.saving' : 'contextFileModal.save')}
        </Button>
      </ModalFooter>
    )
  }
  return (
    <ModalFooter
      cancel={
        <Button variant="subtle" onClick={onClose}>
          {t('contextFileModal.close')}
        </Button>
      }
    >
      {content && content.kind !== 'text' && content.kind !== 'failed' && (
        <FileActions file={file} />
      )}
      {content?.kind === 'text' && file.save && (
        <Tooltip content={file.canEdit ? undefined : t('contextFileModal.noEditPermission')}>
          <Button disabled={!file.canEdit} focusableWhenDisabled onClick={editing.begin}>
            {t('contextFileModal.edit')}
          </Button>
        </Tooltip>
      )}
    </ModalFooter>
  )
}
