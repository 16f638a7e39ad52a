/** What of an artifact a person may change and comment on. On a hosted page it can be somebody else's. */
import { brandProductName } from '../../../lib/product-name'
import { sharedTranslator } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { host } from '../../../platform/host'
import {
  fetchArtifactReview,
  loadArtifactSource,
  openArtifactComments,
  workspacePath,
  type ArtifactCapabilities,
  type ArtifactSource,
} from '../../api/artifact-workspace'
import { refusalStatus } from '../../api/core'
import { commentsKeyOf } from '../../lib/artifacts/artifact-keys'
import { isDocumentFile, isTextFile, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

export interface ArtifactAccess {
  /** Null where the source tells them. */
  readonly capabilities: ArtifactCapabilities | null
  readonly hasComments: boolean
  /** Why it can't be edited, or not be commented on. */
  readonly reason: string
}

export const OWN: ArtifactAccess = { capabilities: null, hasComments: true, reason: '' }

/** Null where the owner shows it to nobody yet. */
async function askAccess(artifact: ArtifactRecord): Promise<ArtifactAccess | null> {
  const t = sharedTranslator('artifacts')
  let capabilities: ArtifactCapabilities | null
  try {
    capabilities = await fetchArtifactReview(artifact)
  } catch (error) {
    if (refusalStatus(error) === 404) return null
    throw new Error(messageOf(error, t('workspace.openReviewFailed')), { cause: error })
  }
  // The owner's page has opened the comments for those who review it.
  if (capabilities?.canEdit === false) return { ...OWN, capabilities }
  try {
    const opened = await openArtifactComments(artifact)
    return { ...opened, capabilities: opened.capabilities ?? capabilities, reason: '' }
  } catch (error) {
    const isDown = refusalStatus(error) === 503
    const reason = isDown ? t('workspace.commentsDown') : messageOf(error)
    return { capabilities, hasComments: false, reason }
  }
}

interface OpenedSource {
  readonly access: ArtifactAccess
  /** Null where there is nothing to edit. */
  readonly source: ArtifactSource | null
}

export async function openSource(artifact: ArtifactRecord): Promise<OpenedSource> {
  const t = sharedTranslator('artifacts')
  const nothing = (access: ArtifactAccess, reason = '') => ({
    access: { ...access, reason },
    source: null,
  })
  if (!workspacePath(artifact)) {
    const hasComments = commentsKeyOf(artifact) !== ''
    return nothing({ ...OWN, hasComments }, t('workspace.noWorkspace'))
  }
  const reading = loadArtifactSource(artifact)
  // Whether it is wanted is known only later.
  reading.catch(() => {})
  const access = host.isWeb ? await askAccess(artifact) : OWN
  if (!access) return nothing({ ...OWN, hasComments: false }, t('workspace.noDraftAccess'))
  if (access.capabilities?.canEdit === false) return nothing(access)
  try {
    return { access, source: await reading }
  } catch (error) {
    const status = refusalStatus(error)
    if (status === 403) return nothing(access)
    if (status !== 404 && status !== 422) throw error
    const isShownOnly = isDocumentFile(artifact) && !isTextFile(artifact)
    const previewOnly = () => t('workspace.previewOnly', { product: brandProductName() })
    return nothing(access, isShownOnly ? previewOnly() : t('workspace.noWorkspace'))
  }
}
