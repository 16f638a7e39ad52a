import { changesTo } from '../../../../shared/web-page/page-memory'
import { sharedTranslator } from '../../../lib/i18n'
import { changePageContent, fetchPageContent } from '../../api/artifact-workspace'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { confirm } from '../dialogs'
import { readPageMemoriesAgain } from './page-memory'

/**
 * An earlier version of a page is back. It may not be able to read what its successor made of the entries,
 * or find what that wrote over. But most people want to keep what they have entered since: so they are asked.
 */
export async function offerEarlierEntries(
  artifact: ArtifactRecord,
  revisionId: string,
): Promise<void> {
  const differences = async () => {
    const then = await fetchPageContent(artifact, revisionId)
    return then.size === 0 ? [] : changesTo(then, await fetchPageContent(artifact))
  }
  // Most artifacts hold none, and older servers keep none.
  const found = await differences().catch(() => [])
  if (found.length === 0) return
  const t = sharedTranslator('artifacts')
  await confirm({
    title: t('earlierEntries.title'),
    message: t('earlierEntries.message'),
    confirmLabel: t('earlierEntries.bringBack'),
    cancelLabel: t('earlierEntries.keep'),
    async act() {
      await changePageContent(artifact, await differences(), true)
      await readPageMemoriesAgain()
    },
  })
}
