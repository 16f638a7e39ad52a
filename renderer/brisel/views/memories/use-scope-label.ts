/*
 * Turns a scope into the label shown with entries and sections: fixed texts for global and
 * deployment, otherwise the project's display name, or a general text if it has none.
 */
import { useTexts } from '../../../lib/i18n'
import type { MemorySection } from '../../lib/memory-files'
import { projectDisplayName } from '../../lib/project-names'

/** Whom or what an entry is for. */
export function useScopeLabel({
  scope,
  projectName,
}: Pick<MemorySection, 'scope' | 'projectName'>): string {
  const t = useTexts('library')
  if (scope === 'Global') return t('memory.scope.global')
  if (scope === 'Deployment') return t('memory.scope.deployment')
  return projectName
    ? t('memory.scope.project', { name: projectDisplayName({ name: projectName }) })
    : t('memory.scope.projectMemory')
}
