import { createContext, use, useCallback, useEffect, useState, useSyncExternalStore } from 'react'
import { sharedTranslator } from '../../../../lib/i18n'
import { messageOf } from '../../../../lib/message-of'
import { onAnswer } from '../../../../lib/on-answer'
import type { SkillLibraryPage } from '../../../api/coding/records/skills'
import { areSkillsKnown, knownSkills, loadSkillLibrary, subscribeSkills } from './skill-library'

/** Names the account whose skills a screen shows. */
export const SkillScopeContext = createContext('signed-out')

interface Status {
  /** Of what it tells: another project may show by now. */
  readonly of: string
  readonly isLoading: boolean
  readonly error: string
}

interface SkillLibrary {
  readonly page: SkillLibraryPage
  readonly isLoading: boolean
  readonly error: string
  /** Reads it anew. */
  readonly reload: () => void
}

/** The skills of a project, or of tasks without one. */
export function useCodeSkillLibrary(projectId: string | null, isEnabled = true): SkillLibrary {
  const scope = use(SkillScopeContext)
  const shown = `${scope}\n${projectId ?? ''}`
  const subscribe = useCallback(
    (changed: () => void) => subscribeSkills(scope, projectId, changed),
    [scope, projectId],
  )
  const page = useSyncExternalStore(subscribe, () => knownSkills(scope, projectId))
  const [status, setStatus] = useState<Status>({ of: '', isLoading: false, error: '' })

  const load = useCallback(
    (isForced: boolean) => {
      const end = (error: string) => setStatus({ of: shown, isLoading: false, error })
      return onAnswer(
        loadSkillLibrary(scope, projectId, isForced),
        () => end(''),
        (error) => end(messageOf(error, sharedTranslator('code')('skills.errors.loadLibrary'))),
      )
    },
    [scope, projectId, shown],
  )
  useEffect(() => (isEnabled ? load(false) : undefined), [isEnabled, load])
  const reload = useCallback(() => {
    setStatus({ of: shown, isLoading: !areSkillsKnown(scope, projectId), error: '' })
    load(true)
  }, [load, shown, scope, projectId])

  if (status.of === shown) return { page, reload, ...status }
  return { page, reload, isLoading: isEnabled && !areSkillsKnown(scope, projectId), error: '' }
}
