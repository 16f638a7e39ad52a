/*
 * Keeps one document in memory and answers the page's requests for it by replacing window.fetch.
 * Posted operations go through change, which carries them out, stores the result and tells the
 * open event streams before the post itself is answered. The returned object is live: its refusal
 * and isReady are read anew for each post, and change can also be called directly, as the agent.
 */
import type { DocBlock, DocRecord } from '../../../shared/documents/document'
import type { DocOp } from '../../../shared/documents/operations/operation'
import { carryOut } from '../../../local-server/documents/carry-out'

const encoder = new TextEncoder()
const json = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

/** The local server's part for one document, in the page itself. */
export function startDocumentServer(blocks: readonly DocBlock[]) {
  const streams = new Set<ReadableStreamDefaultController>()
  const server = {
    doc: { title: 'Notes', rev: 1, tabs: [{ id: 't', title: 'Notes', blocks }] } as DocRecord,
    /** With a status here, every change is refused. */
    refusal: 0,
    /** Every change waits for it. */
    isReady: Promise.resolve(),
    change(
      ops: readonly DocOp[],
      by: 'user' | 'agent',
      clientId?: string,
      tab: string | null = null,
    ) {
      const done = carryOut(server.doc, ops, tab, by)
      // Nothing was carried out: the document and its rev stay, no event goes out, and the post is
      // answered with 409.
      if (!done) return null
      server.doc = { ...done.document, rev: server.doc.rev + 1 }
      const event = { type: 'doc.updated', doc: server.doc, by, clientId, touched: done.touched }
      for (const stream of streams) {
        // An empty line ends an event in this format, hence the two line breaks.
        stream.enqueue(encoder.encode(`data: ${JSON.stringify(event)}\n\n`))
      }
      return { doc: server.doc, undo: done.undo }
    },
  }
  const events = () =>
    new Response(
      new ReadableStream({
        start: (stream) => void streams.add(stream),
      }),
    )
  window.fetch = async (input, request) => {
    const address = input instanceof Request ? input.url : String(input)
    if (address.includes('/events?')) return events()
    // Whatever is neither the event stream nor a post of operations gets the whole document,
    // without waiting for isReady.
    if (!address.endsWith('/ops')) return json({ doc: server.doc })
    await server.isReady
    if (server.refusal > 0) return json({}, server.refusal)
    const { ops, clientId, tab } = JSON.parse(request?.body as string) as {
      ops: readonly DocOp[]
      clientId: string
      tab?: string
    }
    const saved = server.change(ops, 'user', clientId, tab)
    return saved ? json(saved) : json({}, 409)
  }
  return server
}
