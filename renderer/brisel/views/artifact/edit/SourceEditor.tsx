import type { KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { useDraftImageLoader } from '../../../components/artifact/draft-images'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { useSession } from '../session'
import './edit.css'

/** The artifact as it is written. Markdown has its rendering beside it. */
export function SourceEditor() {
  const t = useTexts('artifacts')
  const { workspace, opened } = useSession()
  const loadImage = useDraftImageLoader(opened.artifact.draftUrl)
  const { source, draft } = useStore(workspace.state)
  const path = source?.path ?? ''
  const isMarkdown = /\.md$/i.test(path)
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key.toLowerCase() !== 's' || !(event.ctrlKey || event.metaKey)) return
    event.preventDefault()
    void workspace.save()
  }
  return (
    <div className={isMarkdown ? 'source-workbench is-split' : 'source-workbench'}>
      <section className="artifact-source-pane" aria-label={t('sourceEditor.source')}>
        <p className="pane-label">
          {t('sourceEditor.sourceLabel')}
          <span className="mono cut">{path}</span>
        </p>
        <textarea
          className="artifact-source-textarea"
          aria-label={t('sourceEditor.editAriaLabel', { path })}
          spellCheck={isMarkdown}
          wrap={isMarkdown ? 'soft' : 'off'}
          value={draft}
          onChange={(event) => workspace.edit(event.target.value)}
          onKeyDown={onKeyDown}
        />
      </section>
      {isMarkdown && (
        <section className="artifact-render-pane" aria-label={t('sourceEditor.markdownPreview')}>
          <p className="pane-label">
            {t('sourceEditor.preview')}
            <span className="cut">{t('sourceEditor.live')}</span>
          </p>
          <div className="text-preview">
            <MarkdownContent text={draft} enableForms={false} loadImage={loadImage} />
          </div>
        </section>
      )}
    </div>
  )
}
