/** Two windows and an agent write in one document, over a network and a server that fail in every way. */
import { deepEqualJson } from '../../../shared/deep-equal'
import { isTextBlock, type DocRecord, type DocText } from '../../../shared/documents/document'
import { joinInline } from '../../../shared/documents/inline/write'
import { createBlock } from '../../../shared/documents/new-block'
import type { DocOp } from '../../../shared/documents/operations/operation'
import { ApiError } from '../../../renderer/brisel/api'
import type { DocBatch, SavedBatch } from '../../../renderer/brisel/documents/api/documents-api'
import type { StreamHandlers } from '../../../renderer/brisel/api/event-stream'
import { DocSession } from '../../../renderer/brisel/documents/store/session'
import { carryOut } from '../../../local-server/documents/carry-out'

/**
 * Answers a whole number from 0 up to, but not including, the limit: `random(3)` gives 0, 1 or 2.
 * A limit of 0 gives 0, so a pick from an empty list finds undefined, which callers have to check.
 */
export type Random = (limit: number) => number

/** Numbers that look random, and are the same for the same seed. */
export function randomFrom(seed: number): Random {
  // The closure keeps this state and every call moves it on. The server and the writers draw from
  // the same generator, so one draw more or less anywhere shifts all that follow for that seed.
  let state = Math.imul(seed, 2_654_435_761)
  return (limit) => {
    state = (state + 0x6d_2b_79_f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    // The bit operations leave a signed number. `>>> 0` makes it unsigned, and the division by 2
    // to the power of 32 brings it below 1, so the limit itself never comes out.
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296) * limit)
  }
}

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms))

class Server {
  doc: DocRecord
  isHealthy = false
  /**
   * Filled by `change` alone: the first revision found here is 2, and a request for revision 1
   * ends in the 404 of `fetchVersion`.
   */
  private readonly versions = new Map<number, DocRecord>()
  private readonly listeners = new Set<StreamHandlers>()

  constructor(private readonly random: Random) {
    const blocks = ['one', 'two', 'three'].map((text) => createBlock('paragraph', { text }))
    const row = { id: 'r_1', cells: { c_1: '', c_2: '' } }
    const columns = ['c_1', 'c_2'].map((id) => ({ id, name: id, kind: 'text' as const }))
    const table = createBlock<'table'>('table', { columns, rows: [row] })
    this.doc = {
      title: 'Notes',
      rev: 1,
      tabs: [{ id: 't', title: 'Notes', blocks: [...blocks, table] }],
    }
  }

  /**
   * Runs without an await, so each change builds on the newest document and revisions rise by
   * exactly one. Operations that cannot be carried out answer null, and then neither the revision
   * moves nor does a listener hear of it.
   */
  change(ops: readonly DocOp[], tab: string | null, by: 'user' | 'agent', clientId?: string) {
    const done = carryOut(this.doc, ops, tab, by)
    if (!done) return null
    this.doc = { ...done.document, rev: this.doc.rev + 1 }
    this.versions.set(this.doc.rev, this.doc)
    const event = { type: 'doc.updated', doc: this.doc, by, clientId, touched: done.touched }
    // Nobody waits for the listeners. Each draws its own delay, so revision 6 may reach a window
    // before revision 5.
    for (const listener of this.listeners) void this.tell(listener, event)
    return { doc: this.doc, undo: done.undo }
  }

  private async tell(listener: StreamHandlers, event: Parameters<StreamHandlers['onEvent']>[0]) {
    await wait(this.random(40))
    // Asked after the delay, since the listener may have closed or lost its stream meanwhile.
    if (!this.listeners.has(listener)) return
    // One event in twelve breaks the stream while the server is unhealthy. A healthy one does not
    // even draw a number.
    if (this.isHealthy || this.random(12) > 0) {
      void listener.onEvent(event)
      return
    }
    // The stream broke: what was told meanwhile is lost, and the page hears that it is back.
    this.listeners.delete(listener)
    await wait(this.random(3000))
    this.listeners.add(listener)
    listener.onReconnect?.()
  }

  /** Versions can be read like the document itself, once the line is up. */
  async fetchVersion(rev: number): Promise<DocRecord> {
    await wait(this.random(30))
    const version = this.versions.get(rev)
    if (version) return version
    throw new ApiError('gone', { status: 404 })
  }

  follow(handlers: StreamHandlers): () => void {
    this.listeners.add(handlers)
    return () => this.listeners.delete(handlers)
  }

  async fetch() {
    await wait(this.random(30))
    // Status 0 stands for a request that got no answer; one in eight ends so.
    if (!this.isHealthy && this.random(8) === 0) throw new ApiError('gone', { status: 0 })
    return { doc: this.doc, capabilities: null, card: null }
  }

  async post({ ops, tab, clientId }: DocBatch): Promise<SavedBatch> {
    // Drawn before the first wait, so a request already on its way keeps its fault when the server
    // turns healthy. Seven of the 24 numbers are faults; 99 matches none.
    const fault = this.isHealthy ? 99 : this.random(24)
    const fail = (status: number, code?: string) => {
      throw new ApiError('failed', { status, code })
    }
    await wait(this.random(30))
    if (fault === 0) fail(0)
    if (fault === 1) fail([502, 503, 504][this.random(3)] ?? 503)
    if (fault === 2) fail(500)
    if (fault === 3) fail(409, 'conflict')
    // The copy through JSON shares no object with the session and drops undefined fields, as a
    // real request would.
    const saved = this.change(
      JSON.parse(JSON.stringify(ops)) as DocOp[],
      tab ?? null,
      'user',
      clientId,
    )
    await wait(this.random(30))
    // Faults 0 to 3 struck before the change and left the document alone. These strike after it:
    // the writer hears of a failure though the words are saved, and sending them again must do no
    // harm.
    if (fault === 4) fail(0)
    if (fault === 5) fail(500)
    if (fault === 6) fail(0, 'timeout')
    return saved ?? fail(409, 'conflict')
  }
}

const textsOf = (document: DocRecord): readonly DocText[] =>
  document.tabs.flatMap(({ blocks }) => blocks).filter(isTextBlock)

/** One thing that a person does: mostly they type, and every word is one of its kind. */
function act(session: DocSession, random: Random, word: string): boolean {
  const { doc } = session.state.get()
  const blocks = doc?.tabs[0]?.blocks
  // False tells `writeTogether` that the word was not written, so it will not be missed at the
  // end.
  if (!doc || !blocks) return false
  const texts = textsOf(doc)
  const block = texts[random(texts.length)]
  const at = blocks.findIndex(({ id }) => id === block?.id)
  const previous = blocks[at - 1]
  const typedIn = (text: string) => {
    const words = text.split(' ')
    // The word may go before, between or after the others: "one two" has three places, and place 1
    // gives "one w7x3q two".
    return words.toSpliced(random(words.length + 1), 0, word).join(' ')
  }
  // Kinds 0 to 5 are the special cases below. The other seven of thirteen type into the block, as
  // does kind 1 when no text block stands before it.
  const kind = random(13)
  if (!block || kind === 0) {
    const added = createBlock('paragraph', { text: word })
    void session.apply([
      { op: 'insert', position: block ? { after: block.id } : 'end', blocks: [added] },
    ])
    return true
  }
  if (kind === 1 && isTextBlock(previous)) {
    const text = joinInline(previous.text, ` ${block.text}`)
    void session.apply([
      { op: 'update', id: previous.id, set: { text } },
      { op: 'delete', target: [block.id] },
    ])
    return false
  }
  if (kind === 2) {
    const words = block.text.split(' ')
    // Either half may end up empty: with "one two", a cut of 0 moves everything on and a cut of 2
    // moves nothing.
    const cut = random(words.length + 1)
    const rest = createBlock('paragraph', { text: words.slice(cut).join(' ') })
    void session.apply([
      { op: 'update', id: block.id, set: { text: words.slice(0, cut).join(' ') } },
      { op: 'insert', position: { after: block.id }, blocks: [rest] },
    ])
    return false
  }
  if (kind === 3) {
    void session.apply([{ op: 'move', ids: [block.id], position: 'start' }])
    return false
  }
  if (kind === 4) {
    const table = blocks.find((one) => one.type === 'table')
    const col = `c_${1 + random(2)}`
    const value = typedIn(table?.rows[0]?.cells[col] ?? '')
    void session.apply([{ op: 'update_cell', table: table?.id ?? '', row: 'r_1', col, value }])
    return true
  }
  if (kind === 5) {
    void session.apply([{ op: 'rename_doc', title: typedIn(doc.title) }])
    return true
  }
  void session.apply([{ op: 'update', id: block.id, set: { text: typedIn(block.text) } }])
  return true
}

/** The agent reads a block and rewrites it; now and then it puts other blocks in its place. */
function rewrite(server: Server, random: Random): void {
  const texts = textsOf(server.doc)
  const block = texts[random(texts.length)]
  if (!block) return
  // Keeps the old text whole, so that the agent's rewrite does not itself drop a typed word.
  const text = `Agent: ${block.text}`
  if (random(4) > 0) server.change([{ op: 'update', id: block.id, set: { text } }], null, 'agent')
  else server.change([{ op: 'replace', target: block.id, markdown: text || 'x' }], null, 'agent')
}

/** Where two hands took the same paragraph apart, some of it may stand there twice. */
export interface Outcome {
  /** The words that were typed and can be found nowhere. */
  readonly lost: readonly string[]
  readonly isSame: boolean
}

export async function writeTogether(seed: number): Promise<Outcome> {
  const random = randomFrom(seed)
  const server = new Server(random)
  const open = () => {
    const session = new DocSession(
      {
        fetchDoc: () => server.fetch(),
        followDoc: (handlers) => server.follow(handlers),
        postDocOps: (batch) => server.post(batch),
        fetchDocVersion: (rev) => server.fetchVersion(rev),
      },
      () => ({ keep: () => undefined, takeOver: () => Promise.resolve([]) }),
    )
    session.open()
    return session
  }
  const sessions = [open(), open()]
  // Longer than a fetch takes, so both windows normally have the document before the first step.
  await wait(100)
  const typed: string[] = []
  const steps = 8 + random(30)
  for (let step = 0; step < steps; step += 1) {
    // 4 is the agent, one step in five. 0 and 2 go to the first window, 1 and 3 to the second.
    const writer = random(5)
    if (writer === 4) rewrite(server, random)
    else {
      // None of them begins another one.
      const word = `w${seed}x${step}q`
      const session = sessions[writer % 2]
      if (session && act(session, random, word)) typed.push(word)
    }
    await wait(random(random(3) === 0 ? 600 : 60))
  }
  server.isHealthy = true
  // Leaves time for broken streams to return, which takes up to three seconds, and for failed
  // requests to be sent again.
  await wait(20_000)
  for (const session of sessions) await session.idle()
  // A saved batch still has to reach the other window through its delayed event.
  await wait(5000)
  const all = JSON.stringify(server.doc.tabs)
  for (const session of sessions) session.close()
  return {
    lost: typed.filter((word) => !all.includes(word)),
    isSame: sessions.every((session) =>
      deepEqualJson(session.state.get().doc?.tabs, server.doc.tabs),
    ),
  }
}
