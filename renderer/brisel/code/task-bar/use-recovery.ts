import { useState } from 'react'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { codingApi } from '../../api/coding/client'
import type { RecoveryOption } from '../../api/coding/records/computers'
import type { CodingSession } from '../../api/coding/records/session'
import { runTaskAction, taskActionError } from '../data/task-actions'

export interface Recovery {
  /** The person has asked for it, and nobody knows yet whether it works. */
  readonly isReopening: boolean
  readonly begin: () => void
  /** Where the task can go on. Null until the person has to choose. */
  readonly options: readonly RecoveryOption[] | null
  readonly error: string
  readonly recover: (option: RecoveryOption) => Promise<void>
  readonly close: () => void
}

/** Brings a task back that was interrupted: at once where there is only one way, and nothing is lost by it. */
export function useRecovery({ id }: CodingSession): Recovery {
  const t = sharedTranslator('code')
  const [isReopening, setIsReopening] = useState(false)
  const [options, setOptions] = useState<readonly RecoveryOption[] | null>(null)
  const [error, setError] = useState('')
  const reopen = ({ computer, mode }: RecoveryOption) =>
    runTaskAction(() => codingApi.recover(id, computer.id, mode === 'recreate'), {
      reloadsList: true,
    })
  const whileReopening = async (act: () => Promise<unknown>) => {
    setError('')
    setIsReopening(true)
    try {
      await act()
    } finally {
      setIsReopening(false)
    }
  }
  const begin = async () => {
    const found = await codingApi.recoveryOptions(id).catch((failure: unknown) => {
      taskActionError.set(messageOf(failure, t('codeView.recoveryOptionsFailed')))
      return null
    })
    const [only, ...others] = found ?? []
    // What goes wrong then stands above the composer.
    if (only?.mode === 'restore' && others.length === 0) await reopen(only).catch(() => undefined)
    else setOptions(found)
  }
  const recover = async (option: RecoveryOption) => {
    try {
      await reopen(option)
      setOptions(null)
    } catch (failure) {
      taskActionError.set('')
      setError(messageOf(failure, t('codeView.resumeFailed')))
    }
  }
  return {
    isReopening,
    options,
    error,
    begin: () => void whileReopening(begin),
    recover: (option) => whileReopening(() => recover(option)),
    close: () => setOptions(null),
  }
}
