/*
 * Puts blocksOf and open on window for a script to call from outside the page. Each open starts a
 * new in-page server over the given blocks and renders a DocumentPane, whose requests that server
 * answers through the fetch it replaces.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import '../../../renderer/ui'
import '../../../renderer/lib/i18n/english'
import '../../../renderer/brisel/components/shell/app-shell.css'
import { DocumentPane } from '../../../renderer/brisel/documents/DocumentPane'
import type { DocAskRequest } from '../../../renderer/brisel/lib/artifacts/doc-request'
import type { DocBlock } from '../../../shared/documents/document'
import { blocksOf } from '../../../local-server/documents/markdown'
import { startDocumentServer } from './server'

const root = createRoot(document.querySelector('#root') ?? document.body)
let opened = 0

Object.assign(window, {
  blocksOf,
  /** Shows a document with these blocks. Answers the server that keeps it. */
  open(content: string | readonly DocBlock[]) {
    const blocks = typeof content === 'string' ? blocksOf(content) : content
    const server = startDocumentServer(blocks)
    // The root is reused, so the new number is what tells the pane that another document is meant:
    // doc-1, then doc-2.
    opened += 1
    const asked: DocAskRequest[] = []
    // The pane is in the page before open returns.
    flushSync(() =>
      root.render(
        <DocumentPane
          projectId={null}
          documentId={`doc-${opened}`}
          onAskAgent={async (request) => asked.push(request) > 0}
        />,
      ),
    )
    Object.assign(window, { server, asked })
  },
})
