/*
 * Puts an open function on window that shows a page in the live editor, with the edit panel and a
 * text field beside it. Each call starts an in-page server, builds a workspace and layers on top
 * of it, loads the content and then renders. What a script needs afterwards is left on window: the
 * state of the canvas, the current draft, and a way to write a version as the agent does.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import { KeepFocus } from '../../../renderer/brisel/components/common/KeepFocus'
import { createPagePort } from '../../../renderer/brisel/components/artifact/page-port'
import { createWorkspace } from '../../../renderer/brisel/state/artifacts/workspace'
import { LiveEditPanel } from '../../../renderer/brisel/views/artifact/edit/LiveEdit'
import { SourceEditor } from '../../../renderer/brisel/views/artifact/edit/SourceEditor'
import { useStore } from '../../../renderer/lib/store'
import { PageCanvas } from '../../../renderer/brisel/views/artifact/edit/PageCanvas'
import { createLayers } from '../../../renderer/brisel/views/artifact/live-edit'
import { createPageLoading } from '../../../renderer/brisel/views/artifact/page-loading'
import {
  SessionContext,
  useSession,
  type ViewerSession,
} from '../../../renderer/brisel/views/artifact/session'
import { startPageServer } from './server'

const root = createRoot(document.querySelector('#root') ?? document.body)
let opened = 0

function Editor() {
  // Read through useStore, so the editor changes over when the layers switch to the source.
  const isByLine = useStore(useSession().layers.isSourceShown)
  return isByLine ? <SourceEditor /> : <PageCanvas />
}

Object.assign(window, {
  /** Shows a page to write in, and a field beside it. */
  async open(content: string) {
    // Has to come before workspace.load, because it replaces the fetch that the load relies on.
    const server = startPageServer(content)
    opened += 1
    // Each opening has its own id in the form of a UUID: the third ends in 000000000003.
    const artifact = { id: `00000000-0000-4000-8000-${String(opened).padStart(12, '0')}` }
    const workspace = createWorkspace(artifact, () => {})
    const loading = createPageLoading(createPagePort(), () => Promise.resolve(false))
    const layers = createLayers(artifact, workspace, loading)
    // Only these three fields are filled. The cast hides that from the compiler, so a component
    // that reads another field of the session finds undefined.
    const session = { opened: { artifact }, workspace, layers } as unknown as ViewerSession
    await workspace.load()
    // The key differs for each opening, so React discards the tree of the page before, with all
    // its state.
    flushSync(() =>
      root.render(
        <SessionContext key={opened} value={session}>
          <KeepFocus />
          <main style={{ position: 'relative', height: 500 }}>
            <Editor />
          </main>
          <aside style={{ height: 250, overflow: 'auto' }}>
            <LiveEditPanel />
            <textarea aria-label="Ask for a change" />
          </aside>
        </SessionContext>,
      ),
    )
    Object.assign(window, {
      canvas: layers.canvas.state,
      // A function, so that each call reads the draft of that moment.
      draft: () => workspace.state.get().draft,
      agentWrites: (old: string, text: string) => {
        // Only the first place where old occurs is replaced. If it occurs nowhere, the same text
        // still becomes another version.
        server.write((server.saved() ?? '').replace(old, text))
        return workspace.load()
      },
    })
  },
})
