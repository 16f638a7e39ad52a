import { useEffect, useLayoutEffect, useRef } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Icon, Spinner } from '../../../../ui'
import { useSession } from '../session'
import type { CanvasMode } from './canvas'

/** The page itself, to write in. */
export function PageCanvas() {
  const t = useTexts('artifacts')
  const { workspace, layers } = useSession()
  const { canvas } = layers
  const { page, isReady, blockCount, mode } = useStore(canvas.state)
  const { draft } = useStore(workspace.state)
  useEffect(() => canvas.follow(draft), [canvas, draft])
  return (
    <div className="artifact-html-edit-canvas">
      {page ? (
        <CanvasFrame key={page.token} content={page.content} title={t('htmlEditor.canvasTitle')} />
      ) : (
        <Spinner />
      )}
      {isReady && blockCount > 0 && <ModeSwitch mode={mode} onChange={canvas.setMode} />}
    </div>
  )
}

function CanvasFrame({ content, title }: { readonly content: string; readonly title: string }) {
  const { canvas } = useSession().layers
  const frame = useRef<HTMLIFrameElement>(null)
  // Before the page can say anything.
  useLayoutEffect(() => (frame.current ? canvas.attach(frame.current) : undefined), [canvas])
  return (
    <iframe
      ref={frame}
      className="artifact-html-edit-iframe"
      title={title}
      sandbox="allow-scripts"
      srcDoc={content}
    />
  )
}

interface ModeSwitchProps {
  readonly mode: CanvasMode
  readonly onChange: (mode: CanvasMode) => void
}

/** Floats over the page: whether it takes clicks as usual, or to be written in. */
function ModeSwitch({ mode, onChange }: ModeSwitchProps) {
  const t = useTexts('artifacts')
  const option = (value: CanvasMode, icon: 'pointer' | 'textCursor') => (
    <button
      type="button"
      aria-pressed={mode === value}
      title={t(`htmlEditor.mode.${value}Hint`)}
      onClick={() => mode !== value && onChange(value)}
    >
      <Icon of={icon} size={14} />
      {t(`htmlEditor.mode.${value}`)}
    </button>
  )
  return (
    <div
      className="artifact-mode-switch"
      role="toolbar"
      aria-label={t('htmlEditor.mode.ariaLabel')}
    >
      {option('navigate', 'pointer')}
      {option('edit', 'textCursor')}
    </div>
  )
}
