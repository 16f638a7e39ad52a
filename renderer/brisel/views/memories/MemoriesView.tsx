import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Button, EmptyState, PixelSprite } from '../../../ui'
import { CollectionHeader } from '../../components/collection/CollectionHeader'
import { CollectionPage } from '../../components/collection/CollectionPage'
import { PageStatus } from '../../components/collection/PageStatus'
import { Skeletons } from '../../components/collection/skeletons'
import { settings } from '../../state/data/settings'
import { onServerBack } from '../../state/store/server'
import { forgetAll, memories, openMemories, shownMemory } from './memories'
import { MemoryEntry } from './MemoryEntry'
import { MemoryFileList } from './MemoryFileList'
import './memories.css'

/** What the agent keeps across tasks: people read it, correct it, and take it back. */
export function MemoriesView() {
  const t = useTexts('library')
  const { all, canReset, told } = useStore(memories)
  useEffect(() => {
    void openMemories()
    return onServerBack(() => void openMemories())
  }, [])
  const isEmpty = all?.sections.length === 0
  return (
    <CollectionPage name="memories">
      <CollectionHeader
        title={t('memory.title')}
        subtitle={t('memory.subtitle')}
        actions={
          canReset &&
          !isEmpty && (
            <Button variant="subtle" onClick={() => void forgetAll()}>
              {t('memory.reset.confirm')}
            </Button>
          )
        }
      />
      <PageStatus told={all && told} />
      {isEmpty ? <NoMemories /> : <Columns isFailed={told?.tone === 'danger'} />}
    </CollectionPage>
  )
}

function NoMemories() {
  const t = useTexts('library')
  const s = useTexts('shell')
  const isLearning = useStore(settings).memoryMode !== 'off'
  return (
    <EmptyState
      className="memories-none"
      icon={<PixelSprite name="heart" size={40} />}
      title={t('memory.empty')}
      description={isLearning && s('rail.context.emptyMemories')}
    />
  )
}

function Columns({ isFailed }: { readonly isFailed: boolean }) {
  const t = useTexts('library')
  const s = useTexts('shell')
  const state = useStore(memories)
  const shown = shownMemory(state)
  if (!state.all) {
    return isFailed ? (
      <EmptyState
        icon={<PixelSprite name="wrench" size={48} />}
        title={s('loadStatus.failed', { what: t('memory.title') })}
        action={{
          label: s('loadStatus.retry'),
          onClick: () => void openMemories(),
          primary: true,
        }}
      />
    ) : (
      <div className="memories">
        <div className="memory-list">
          <Skeletons kind="rows" />
        </div>
      </div>
    )
  }
  return (
    <div className="memories">
      <MemoryFileList sections={state.all.sections} shownPath={state.path} />
      {shown ? (
        <MemoryEntry key={shown.path} file={shown} draft={state.draft} isSaving={state.isSaving} />
      ) : (
        <EmptyState description={t('memory.selectHint')} />
      )}
    </div>
  )
}
