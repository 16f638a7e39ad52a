import { useEffect, useLayoutEffect, useRef } from 'react'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Spinner, type IconName } from '../../../../ui'
import { ArtifactModeSwitch } from '../../../components/common/ArtifactModeSwitch'
import { usePageMemory } from '../../../components/artifact/use-page-memory'
import { useLoad } from '../../../components/common/use-load'
import { handStateTo } from '../../../state/artifacts/inline-cache'
import { openPageMemory, type PageMemory } from '../../../state/artifacts/page-memory'
import { useSession } from '../session'
import type { CanvasMode, CanvasPage } from './canvas'
import './edit.css'

/** The page itself, to write in. */
export function PageCanvas() {
  const t = useTexts('artifacts')
  const { opened, workspace, layers } = useSession()
  const { artifact } = opened
  const memory = useLoad(artifact.id ?? '', '', () => openPageMemory(artifact))
  const { canvas } = layers
  const { pages, isReady, blockCount, mode } = useStore(canvas.state)
  const { draft } = useStore(workspace.state)
  useEffect(() => canvas.follow(), [canvas, draft])
  return (
    <div className="artifact-html-edit-canvas">
      {pages.length === 0 || memory.isLoading ? (
        <Spinner />
      ) : (
        pages.map((page) => (
          <CanvasFrame
            key={page.token}
            page={page}
            memory={memory.value}
            title={t('htmlEditor.canvasTitle')}
          />
        ))
      )}
      {isReady && blockCount > 0 && <ModeSwitch mode={mode} />}
    </div>
  )
}

interface CanvasFrameProps {
  readonly page: CanvasPage
  readonly memory: PageMemory | null | undefined
  readonly title: string
}

function CanvasFrame({ page, memory, title }: CanvasFrameProps) {
  const { layers, opened } = useSession()
  const { canvas } = layers
  const { token, content, isShown } = page
  const frame = useRef<HTMLIFrameElement>(null)
  const name = usePageMemory(frame, memory)
  // Before the page can say anything.
  useLayoutEffect(
    () => (frame.current ? canvas.attach(token, frame.current) : undefined),
    [canvas, token],
  )
  return (
    <iframe
      ref={frame}
      name={name}
      className="artifact-html-edit-iframe"
      title={title}
      sandbox="allow-scripts"
      srcDoc={content}
      aria-hidden={!isShown || undefined}
      tabIndex={isShown ? undefined : -1}
      onLoad={() => handStateTo(frame.current, opened.artifact)}
    />
  )
}

/** Whether the page takes clicks as usual, or to be written in. */
function ModeSwitch({ mode }: { readonly mode: CanvasMode }) {
  const t = useTexts('artifacts')
  const { canvas } = useSession().layers
  const option = (value: CanvasMode, icon: IconName) => ({
    value,
    icon,
    label: t(`htmlEditor.mode.${value}`),
    hint: t(`htmlEditor.mode.${value}Hint`),
  })
  return (
    <ArtifactModeSwitch<CanvasMode>
      ariaLabel={t('htmlEditor.mode.ariaLabel')}
      value={mode}
      options={[option('navigate', 'pointer'), option('edit', 'textCursor')]}
      onChange={canvas.setMode}
    />
  )
}
