import { readable } from '../../../lib/message-of'
import { useEffect, useRef, useState } from 'react'
import { endAll } from '../../../lib/end-all'
import { sharedTranslator, useTexts } from '../../../lib/i18n'
import { host } from '../../../platform/host'
import { Icon } from '../../../ui'
import { openEmulator, type Emulator } from './emulator'
import { TerminalHome } from './TerminalHome'
import './terminal.css'

interface CodingTerminalPanelProps {
  readonly taskId: string
  readonly projectPath: string
  /** The task's first message. */
  readonly message: string
  readonly model: string
}

const REDRAW_MS = 50
const HIDE_CURSOR = '\x1b[?25l'

/** The coding tool at work on a chat task. It runs on while nobody looks. Draw it anew for each task. */
export function CodingTerminalPanel(props: CodingTerminalPanelProps) {
  const t = useTexts('chat')
  const home = useRef<HTMLElement>(null)
  const [error, setError] = useState('')
  const [exitCode, setExitCode] = useState<number | null>(null)
  // What the task began with. Its record changes when the server lists it.
  const [wish] = useState(props)
  useEffect(
    () => (home.current ? showTool(home.current, wish, { setError, setExitCode }) : undefined),
    [wish],
  )
  return (
    <div className="coding-tool">
      {error && (
        <div role="alert" className="coding-tool-word is-failed">
          <Icon of="alert" size={14} />
          {error}
        </div>
      )}
      {exitCode !== null && (
        <output className="coding-tool-word">
          <Icon of="terminal" size={14} />
          {t('codingTerminal.exited', { code: exitCode })}
        </output>
      )}
      <TerminalHome ref={home} label="Claude Code" />
    </div>
  )
}

interface Told {
  readonly setError: (error: string) => void
  readonly setExitCode: (code: number) => void
}

/** Starts the tool of a task in an element, or shows the one that runs. */
function showTool(
  home: HTMLElement,
  { taskId, projectPath, message, model }: CodingTerminalPanelProps,
  { setError, setExitCode }: Told,
): () => void {
  const t = sharedTranslator('chat')
  const ends: (() => void)[] = []
  let isShown = true

  async function begin({ terminal, write, onSize, end }: Emulator): Promise<void> {
    ends.push(
      host.onCodingTerminalData((id, data) => {
        if (id === taskId) void write(data)
      }),
      host.onCodingTerminalExit((id, code) => {
        if (id === taskId && typeof code === 'number') setExitCode(code)
      }),
      end,
    )
    terminal.onData((data) => host.sendCodingTerminalInput(taskId, data))
    const { cols, rows } = terminal
    if (await host.isCodingTerminalRunning(taskId)) {
      // The tool draws itself anew when its size changes, and nobody has kept what it drew.
      host.resizeCodingTerminal(taskId, Math.max(1, cols - 1), rows)
      await new Promise((resolve) => setTimeout(resolve, REDRAW_MS))
    } else {
      const options = { projectPath, message, model }
      const outcome = await host.startCodingTerminal(taskId, options, cols, rows)
      if (!outcome.ok) {
        // Nobody is there to type to.
        terminal.write(HIDE_CURSOR)
        if (isShown) setError(readable(outcome.reason, t('codingTerminal.couldNotStart')))
        return
      }
    }
    if (isShown) onSize((width, height) => host.resizeCodingTerminal(taskId, width, height))
  }

  openEmulator(home, 'Claude Code').then(
    (emulator) => (isShown && emulator ? begin(emulator) : emulator?.end()),
    () => isShown && setError(t('codingTerminal.unavailable')),
  )
  return () => {
    isShown = false
    endAll(ends)()
  }
}
