import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { messageOf, readable } from '../../../../lib/message-of'
import { onAnswer } from '../../../../lib/on-answer'
import { readStored, removeStored, writeStored } from '../../../../lib/storage'
import { host } from '../../../../platform/host'
import { codingApi } from '../../../api/coding/client'
import { taskActionError } from '../../data/task-actions'

const LAST_FOLDER = 'verdile-code:last-folder'

interface TaskFolder {
  /** Empty where none was chosen. */
  readonly path: string
  readonly isChecking: boolean
  /** Why it cannot be worked in. */
  readonly error: string
  /** There is work in it that was not committed. */
  readonly hasChanges?: boolean
}

const NONE: TaskFolder = { path: '', isChecking: false, error: '' }

/** The folder of a task without a project: the last one, until the person chooses another. */
export function useTaskFolder(onChooserError: (error: string) => void) {
  const t = useTexts('code')
  const endInspection = useRef<() => void>(undefined)
  const [folder, setFolder] = useState<TaskFolder>(() => {
    const path = readStored(LAST_FOLDER) ?? ''
    return { path, isChecking: path !== '', error: '' }
  })

  /** Whoever chose a folder hears what is wrong with it. One from last time just goes. */
  const inspect = (path: string, isChosen: boolean) => {
    const end = (error: string) => setFolder(isChosen ? { path, isChecking: false, error } : NONE)
    endInspection.current?.()
    endInspection.current = onAnswer(
      codingApi.inspect(path),
      ({ exists, is_directory: isFolder, dirty: hasChanges }) => {
        if (exists && isFolder) {
          writeStored(LAST_FOLDER, path)
          setFolder({ path, isChecking: false, error: '', hasChanges })
        } else {
          if (!isChosen) removeStored(LAST_FOLDER)
          end(t('newTaskDraft.folderGone'))
        }
      },
      (failure) => end(messageOf(failure, t('newTaskDraft.folderAccessFailed'))),
    )
  }
  const inspectLast = useEffectEvent(() => {
    if (folder.path) inspect(folder.path, false)
  })
  useEffect(() => {
    inspectLast()
    return () => endInspection.current?.()
  }, [])

  /** Answers whether the person chose one. */
  const choose = async (): Promise<boolean> => {
    const answer = await host.pickCodeFolder()
    if (!answer.ok) {
      if ('cancelled' in answer) return false
      onChooserError(readable(answer.reason, t('newTaskDraft.folderChooseFailed')))
      return false
    }
    onChooserError('')
    // It spoke of another folder.
    taskActionError.set('')
    setFolder({ path: answer.path, isChecking: true, error: '' })
    inspect(answer.path, true)
    return true
  }
  const lookAgain = () => inspect(folder.path, true)
  return { ...folder, choose, lookAgain }
}
