/*
 * Chooses what a person gets for sharing. For an artifact outside their own section that is the
 * list of those it is shared with, once it is published. For their own it is the publish menu,
 * with a badge in front while the published version lags behind.
 */
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { host } from '../../../../platform/host'
import { Badge } from '../../../../ui'
import { isPublishableFile, type ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { artifactSection } from '../../../lib/sharing/sharing-texts'
import { PublishMenu } from '../../../components/publish/PublishMenu'
import { SharedWithPopover } from '../../../components/publish/SharedWithPopover'
import { useSession } from '../session'
import './head.css'

/** The way to others. Who only reviews sees with whom it is shared. */
export function ShareButton({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { publication, publishReview, stats, isShareOpen } = useSession()
  const { publishedUrl, modified } = useStore(publication.state)
  if (artifactSection(artifact) !== 'mine') {
    return publishedUrl ? <SharedWithPopover artifact={artifact} /> : null
  }
  // Three things have to hold: the host offers accounts, the publication allows it, and the file
  // is of a kind that can be published.
  const canShare = host.offers.account && publication.canPublish
  if (!canShare || !isPublishableFile(artifact)) return null
  return (
    <>
      {publishedUrl && modified && (
        <button
          type="button"
          className="artifact-unshared-button"
          title={t('header.reviewUnsharedHint')}
          onClick={() =>
            // Without the version that others see, there is the menu.
            void publishReview.open().then((isShown) => isShown || isShareOpen.set(true))
          }
        >
          <Badge variant="warning" dot>
            {t('status.unsharedChanges')}
          </Badge>
        </button>
      )}
      <PublishMenu controller={publication} stats={stats} isOpen={isShareOpen} />
    </>
  )
}
