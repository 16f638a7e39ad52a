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
import type { CanvasMode } from './canvas'
import './edit.css'

/** The page itself, to write in. */
export function PageCanvas() {
  const t = useTexts('artifacts')
  const { opened, workspace, layers } = useSession()
  const { artifact } = opened
  const memory = useLoad(artifact.id ?? '', '', () => openPageMemory(artifact))
  const { canvas } = layers
  const { page, isReady, blockCount, mode } = useStore(canvas.state)
  const { draft } = useStore(workspace.state)
  useEffect(() => canvas.follow(draft), [canvas, draft])
  return (
    <div className="artifact-html-edit-canvas">
      {page && !memory.isLoading ? (
        <CanvasFrame
          key={page.token}
          content={page.content}
          memory={memory.value}
          title={t('htmlEditor.canvasTitle')}
        />
      ) : (
        <Spinner />
      )}
      {isReady && blockCount > 0 && <ModeSwitch mode={mode} />}
    </div>
  )
}

interface CanvasFrameProps {
  readonly content: string
  readonly memory: PageMemory | null | undefined
  readonly title: string
}

function CanvasFrame({ content, memory, title }: CanvasFrameProps) {
  const { layers, opened } = useSession()
  const { canvas } = layers
  const frame = useRef<HTMLIFrameElement>(null)
  const name = usePageMemory(frame, memory)
  const { artifact } = opened
  const isLed = useStore(canvas.state).syncing !== null
  // What led the page to where it was read has pressed there what the state holds already.
  useEffect(() => {
    if (!isLed) handStateTo(frame.current, artifact)
  }, [isLed, artifact])
  // Before the page can say anything.
  useLayoutEffect(() => (frame.current ? canvas.attach(frame.current) : undefined), [canvas])
  return (
    <iframe
      ref={frame}
      name={name}
      className="artifact-html-edit-iframe"
      title={title}
      sandbox="allow-scripts"
      srcDoc={content}
      onLoad={() => handStateTo(frame.current, artifact)}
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
