/*
 * Lists the artifacts that can be shared, each with its buttons, and below them the history of
 * what was published. The page, its rows and the history all read the one `publishing` store,
 * which is filled on mount. Buttons pass their artifact to the functions in `publish.ts`; those
 * write to the store, and the new state comes back to the components from there. Sharing is one at
 * a time for the whole page, since `busy` holds a single path.
 */
import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, Callout, Icon, PixelSprite } from '../../../ui'
import { CollectionContainer } from '../../components/collection/CollectionContainer'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { CollectionSection } from '../../components/collection/CollectionSection'
import { ListItem } from '../../components/collection/items'
import { LongList } from '../../components/collection/LongList'
import { PageStatus } from '../../components/collection/PageStatus'
import { artifactTitle } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { copyAddress, loadPublishable, openAddress, publishing, shareArtifact } from './publish'
import './publish.css'

/** What people can put on the web with one press, and what they have put there. */
export function PublishView() {
  const t = useTexts('library')
  // `told` has two uses. With a list it is the status line above the rows; without one it is the
  // title of the failure. The skeleton shows while both are missing, which is the state before the
  // first answer.
  const { list, told } = useStore(publishing)
  // Loading also clears `told`, so a message from an earlier visit doesn't linger on the page.
  useEffect(() => void loadPublishable(), [])
  const total = list?.artifacts.length ?? 0
  return (
    <CollectionPage name="publish">
      <CollectionHeader title={t('publish.title')} subtitle={t('publish.subtitle')} />
      <PageStatus told={list && told} />
      {list?.isReady === false && (
        <Callout variant="warning" className="publish-warning">
          {t('publish.notReady')}
        </Callout>
      )}
      <CollectionContainer
        skeleton="rows"
        loading={!list && !told}
        failure={
          list
            ? null
            : {
                title: told?.text ?? '',
                // Since this sets `told` to null while there is no list, a retry goes back from
                // the failure to the skeleton.
                onRetry: () => void loadPublishable(),
              }
        }
        total={total}
        shown={total}
        empty={{
          icon: <PixelSprite name="vekko" size={48} />,
          title: t('publish.empty'),
        }}
      >
        <CollectionSection className="publishable">
          <LongList items={list?.artifacts ?? []}>
            {(artifact) => <PublishRow key={artifact.path} artifact={artifact} />}
          </LongList>
        </CollectionSection>
      </CollectionContainer>
      <History />
    </CollectionPage>
  )
}

function PublishRow({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('library')
  // The row whose path is in `busy` shows as busy, but any path in it disables the button of every
  // row. While `/a.html` is being shared, `/b.html` can't be shared either. A list that isn't
  // ready disables them too.
  const { list, busy } = useStore(publishing)
  // An empty or missing `publishedUrl` means there is no public address: the address line and the
  // copy and open buttons are left out, and Share stays.
  const { path, publishedUrl } = artifact
  return (
    <ListItem
      leading={<Icon of="upload" />}
      title={artifactTitle(artifact)}
      badges={
        <span className="cut" title={path}>
          {path}
        </span>
      }
      description={publishedUrl && <span className="publish-address">{publishedUrl}</span>}
      meta={
        <div className="publish-actions">
          {publishedUrl && (
            <>
              <Button variant="subtle" size="sm" onClick={() => void copyAddress(artifact)}>
                {t('publish.copyUrl')}
              </Button>
              <Button variant="subtle" size="sm" onClick={() => openAddress(artifact)}>
                {t('publish.open')}
              </Button>
            </>
          )}
          <Button
            size="sm"
            busy={busy === path}
            disabled={!list?.isReady || busy !== null}
            onClick={() => void shareArtifact(artifact)}
          >
            {t('share.share')}
          </Button>
        </div>
      }
    />
  )
}

function History() {
  const t = useTexts('library')
  const { list } = useStore(publishing)
  // Without entries the whole section goes, so its heading doesn't stand over nothing. Entries are
  // keyed by name and time together, as one name may have been published more than once.
  if (!list || list.history.length === 0) return null
  return (
    <section className="publish-history">
      <h2>{t('publish.history')}</h2>
      <ul>
        {list.history.map(({ name, url, publishedAt }) => (
          <li key={`${name} ${publishedAt}`}>
            <b>{name}</b>
            <span className="cut">{url}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
