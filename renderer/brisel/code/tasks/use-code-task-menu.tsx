/*
 * Builds the menu entries for a task and the two dialogs that follow from them. Pin and archive
 * act at once, while rename and delete only set asked, which opens the matching dialog. From there
 * the callbacks in options do the work, with isBusy set while they run. A failed archive or delete
 * is reported through onError, a failed rename is thrown back to its dialog. The caller has to
 * render dialogs as well as the items, or rename and delete would show nothing.
 */
import { type ReactElement, useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { useLast } from '../../../lib/use-last'
import { Icon, type MenuEntry } from '../../../ui'
import { isCodeTaskActive, type CodeTask } from '../../lib/code-tasks/status'
import { ConfirmModal } from '../../components/shell/ConfirmModal'
import { RenameCodeTaskDialog } from './RenameCodeTaskDialog'

/** What can be done with any task. Each fails where the server refuses it. */
export interface CodeTaskActions {
  readonly onSetPinned: (id: string, pinned: boolean) => Promise<unknown>
  readonly onRename: (id: string, title: string) => Promise<unknown>
  readonly onSetArchived: (id: string, archived: boolean) => Promise<unknown>
  readonly onDelete: (id: string) => Promise<unknown>
}

/**
 * Pinning is left out because the caller toggles it with the whole task and reports its errors
 * itself.
 */
interface CodeTaskMenuOptions extends Omit<CodeTaskActions, 'onSetPinned'> {
  readonly onTogglePinned: (task: CodeTask) => void
  /** Null: there is no longer anything wrong. */
  readonly onError: (error: string | null) => void
}

interface CodeTaskMenu {
  readonly items: (task: CodeTask, options?: { readonly pinBusy?: boolean }) => readonly MenuEntry[]
  /** Belongs on the screen once, whatever the number of tasks. */
  readonly dialogs: ReactElement
}

interface Asked {
  readonly kind: 'rename' | 'delete'
  readonly task: CodeTask
}

/** The menu of a task in any list, and the dialogs that it opens. */
export function useCodeTaskMenu(options: CodeTaskMenuOptions): CodeTaskMenu {
  const { onTogglePinned, onRename, onSetArchived, onDelete, onError } = options
  const t = sharedTranslator('code')
  // One state for both dialogs, so they cannot be open together. Null means that neither is.
  const [asked, setAsked] = useState<Asked | null>(null)
  const [isBusy, setIsBusy] = useState(false)
  // The rename dialog takes its title from here, because asked is already null while it closes.
  const shown = useLast(asked)
  // A dialog cannot be dismissed while its request runs. Success and failure close it through
  // setAsked instead.
  const close = () => {
    if (!isBusy) setAsked(null)
  }
  // Resets isBusy on failure too, or the dialogs could no longer be closed. The error still
  // reaches the caller.
  const whileBusy = async (act: () => Promise<unknown>) => {
    setIsBusy(true)
    try {
      await act()
    } finally {
      setIsBusy(false)
    }
  }
  // Flips the current state, and a task without the field counts as not archived. The error text
  // names what was tried: restore for an archived task, archive for another.
  const archive = async ({ id, archived = false }: CodeTask) => {
    onError(null)
    await onSetArchived(id, !archived).catch(() =>
      onError(t(archived ? 'taskMenu.errors.restore' : 'taskMenu.errors.archive')),
    )
  }
  // The dialog closes even when the server refuses, since the message goes to onError and not into
  // the dialog.
  const remove = async ({ id }: CodeTask) => {
    onError(null)
    await whileBusy(() => onDelete(id)).catch(() => onError(t('taskMenu.errors.delete')))
    setAsked(null)
  }

  const items: CodeTaskMenu['items'] = (task, { pinBusy = false } = {}) => {
    // The hint is also the switch: while it is set, archive and delete are disabled. Pin and
    // rename stay available for a task at work.
    const hint = isCodeTaskActive(task.status) ? t('taskMenu.stopFirst') : undefined
    return [
      {
        id: 'pin',
        label: t(task.pinned ? 'taskMenu.unpin' : 'taskMenu.pin'),
        icon: <Icon of={task.pinned ? 'pinOff' : 'pin'} size={14} />,
        disabled: pinBusy,
        onClick: () => onTogglePinned(task),
      },
      {
        id: 'rename',
        label: t('taskMenu.rename'),
        icon: <Icon of="edit" size={14} />,
        onClick: () => setAsked({ kind: 'rename', task }),
      },
      { divider: true },
      {
        id: 'archive',
        label: t(task.archived ? 'taskMenu.restore' : 'taskMenu.archive'),
        icon: <Icon of="folder" size={14} />,
        hint,
        disabled: hint !== undefined,
        onClick: () => void archive(task),
      },
      {
        id: 'delete',
        label: t('taskMenu.delete'),
        icon: <Icon of="trash" size={14} />,
        hint,
        danger: true,
        disabled: hint !== undefined,
        onClick: () => setAsked({ kind: 'delete', task }),
      },
    ]
  }
  const dialogs = (
    <>
      <RenameCodeTaskDialog
        open={asked?.kind === 'rename'}
        title={shown?.task.title ?? ''}
        busy={isBusy}
        onClose={close}
        onRename={async (title) => {
          // A refusal leaves this function before setAsked, so the dialog stays open and receives
          // the error from the promise.
          await whileBusy(async () => asked && onRename(asked.task.id, title))
          setAsked(null)
        }}
      />
      <ConfirmModal
        open={asked?.kind === 'delete'}
        title={t('taskMenu.deleteConfirm.title')}
        message={t('taskMenu.deleteConfirm.message')}
        confirmLabel={t('taskMenu.deleteConfirm.confirm')}
        destructive
        busy={isBusy}
        onConfirm={() => asked && void remove(asked.task)}
        onClose={close}
      />
    </>
  )
  return { items, dialogs }
}
