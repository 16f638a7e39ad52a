/*
 * Shows one address for the artifact: the running one first, then the published one, then the
 * draft. The same order decides the look of the pill, and showAddress shortens the text for
 * reading. Where there is no address, the slug or the title stands in and the copy button is left
 * out. Opening in a tab depends on the artifact's actions alone, not on the address found here.
 */
import { useTexts } from '../../../../lib/i18n'
import { host } from '../../../../platform/host'
import { Icon, IconButton } from '../../../../ui'
import { useCopy } from '../../../components/common/use-copy'
import { artifactTitle } from '../../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { useArtifactActions, useRunningAddress } from '../actions'
import { showAddress } from './address'
import './head.css'

const COPIED_MS = 1400

/** Where the artifact can be reached, by others once it is published. */
export function AddressPill({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  const { publishedUrl, draftUrl } = artifact
  const running = useRunningAddress(artifact)
  // Asks in the same order as address below, so that look and address cannot disagree. Change both
  // together.
  const kind = running ? 'live' : publishedUrl ? 'published' : 'draft'
  // On the desktop, the server answers nobody but the app.
  const draft = draftUrl && !host.isDesktop ? new URL(draftUrl, host.getApiOrigin()).href : ''
  // An empty string has to fall through to the next one, so ?? would not do here.
  const address = running || publishedUrl || draft
  const { state, copy } = useCopy(COPIED_MS)
  const isCopied = state === 'copied'
  const { openInTab } = useArtifactActions(artifact)
  // What is shown may be a mere name, so only address is ever copied.
  const shown = address || artifact.slug || artifactTitle(artifact)
  const { head, tail } = showAddress(shown)
  return (
    <div className="artifact-address-pill" data-kind={kind}>
      <Icon of={kind === 'draft' ? 'doc' : 'globe'} size={14} />
      {kind === 'draft' && (
        <span className="artifact-address-pill-draft">{t('address.draft')}</span>
      )}
      <span className="artifact-address-pill-text" title={shown}>
        <bdi>
          {head && <span className="artifact-address-pill-head">{head}</span>}
          <span className="artifact-address-pill-tail">{tail}</span>
        </bdi>
      </span>
      {address && (
        <IconButton
          of={isCopied ? 'check' : 'copy'}
          size="xs"
          className="artifact-address-pill-action"
          label={t(isCopied ? 'address.copied' : 'address.copy')}
          onClick={() => void copy(address)}
        />
      )}
      {openInTab && (
        <IconButton
          of="externalLink"
          size="xs"
          className="artifact-address-pill-action"
          label={t('header.openInTab')}
          onClick={openInTab}
        />
      )}
    </div>
  )
}
