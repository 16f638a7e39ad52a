/*
 * Draws up to two buttons on an artifact's card: one opens the published address, the other hands
 * the artifact to the share function of the surrounding context. Both judge by the record that the
 * list of artifacts knows, not by the one that the step carried, so a publication made later
 * counts.
 */
import { useContext } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { openAddress } from '../../../../lib/open-address'
import { host } from '../../../../platform/host'
import { IconButton } from '../../../../ui'
import { shareAudienceOf } from '../../../lib/sharing/share-audience'
import { useKnownArtifact } from '../../../state/data/artifacts'
import { ArtifactOpenerContext } from '../contexts'
import { canShareFromCard, type CardArtifact, type CardOffer } from './artifact-card'
import './artifact-card.css'

interface ShareActionsProps {
  readonly artifact: CardArtifact
  readonly offer: CardOffer
  readonly isOrganization: boolean
}

/** The ways from an artifact's card to others. */
export function ShareActions({ artifact, offer, isOrganization }: ShareActionsProps) {
  const t = useTexts('chat')
  // Without an opener in the context there is no share function, and the share button stays away.
  const share = useContext(ArtifactOpenerContext)?.share
  // Only the list knows what became of it since.
  const record = useKnownArtifact(artifact.record)
  const { publishedUrl } = record
  // Only picks the wording: a private artifact with an address gets openLink, any other
  // sharedLink. Whether the button shows does not depend on it.
  const isShared = shareAudienceOf(record, { isOrganization }) !== 'private'
  return (
    <>
      {isOrganization && publishedUrl && offer.mode === 'preview' && (
        <IconButton
          of="externalLink"
          size="sm"
          label={t(`chatView.artifactCard.${isShared ? 'sharedLink' : 'openLink'}`)}
          tooltip={t(`chatView.artifactCard.${isShared ? 'sharedLink' : 'openLink'}Tooltip`)}
          aria-description={artifact.title}
          onClick={() => openAddress(publishedUrl)}
        />
      )}
      {share &&
        host.offers.account &&
        canShareFromCard({ ...artifact, record }, isOrganization) && (
          <IconButton
            of="share"
            size="sm"
            label={t('chatView.artifactCard.share')}
            tooltip={t('chatView.artifactCard.shareTooltip')}
            aria-description={artifact.title}
            onClick={() => share(record)}
          />
        )}
    </>
  )
}
