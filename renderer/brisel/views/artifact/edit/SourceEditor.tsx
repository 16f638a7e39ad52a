import { useLayoutEffect, useRef, useState, type ChangeEvent, type KeyboardEvent } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { rewriteField } from '../../../../lib/page/rewrite-field'
import { useStore } from '../../../../lib/store'
import { useDraftImageLoader } from '../../../components/artifact/draft-images'
import { MarkdownContent } from '../../../components/markdown/MarkdownContent'
import { mergeSource } from '../../../lib/artifacts/merge-source'
import type { Workspace } from '../../../state/artifacts/workspace'
import { useSession } from '../session'
import './edit.css'

/** What is written in the field. What others write there meanwhile goes in around the caret. */
function useDraftField({ state, edit }: Workspace) {
  const { draft } = useStore(state)
  const field = useRef<HTMLTextAreaElement>(null)
  const [first] = useState(draft)
  const written = useRef(draft)
  /** An input method's word would break if the text changed around it. */
  const [isComposing, setComposing] = useState(false)
  useLayoutEffect(() => {
    if (isComposing || !field.current || draft === written.current) return
    written.current = draft
    rewriteField(field.current, draft)
  }, [draft, isComposing])
  return {
    ref: field,
    defaultValue: first,
    onChange({ target: { value } }: ChangeEvent<HTMLTextAreaElement>) {
      const before = written.current
      written.current = value
      edit(mergeSource(before, state.get().draft, value) ?? value)
    },
    onCompositionStart: () => setComposing(true),
    onCompositionEnd: () => setComposing(false),
  }
}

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
          {...useDraftField(workspace)}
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
