import type { Protocol } from 'devtools-protocol'
import { HIDDEN_WORLD } from './bridge'
import { createListeners } from '../listeners'
import type { Connection, Session } from '../browser/pipe'
import type { FrameInfo, Off, ViewRules } from '../types'
import { catchUnseenDocuments } from './unseen-requests'

/** The frames of one view, at any depth, and who may navigate them. */
export interface Frames {
  readonly mainFrameId: string
  has(frameId: string): boolean
  /** From the main frame down. */
  readonly all: () => readonly FrameInfo[]
  /** Answers once the frame has been announced. */
  appeared(frameId: string): Promise<void>
  readonly onFrame: (listener: (frame: FrameInfo) => void) => Off
  setRules(rules: Pick<ViewRules, 'navigate' | 'login'>): void
  /** The next load of the main frame is the app's own wish, which the rules don't judge. */
  expectOwnLoad(): void
  /** Whether a window was asked for with a press of a key or a button. */
  readonly isOpenedByPerson: (url: string) => boolean
  /** Runs in the hidden world of a frame, and answers what came of it. Nothing where the frame goes just then. */
  run(frameId: string, expression: string): Promise<unknown>
  /** The same in each frame within it as well. */
  runWithin(frameId: string, expression: string): Promise<readonly unknown[]>
}

/** More than that and nobody waits for the first of them. */
const MOST_OPENED = 100

/** The browser's dialog would lie above the whole app, also for a page that nobody sees. */
const DOES_NOT_PRINT = `window.print = new Proxy(window.print, { apply() {} })`

interface Tree {
  readonly connection: Connection
  readonly mainFrameId: string
  /** Runs in each frame, beside its page. */
  readonly script: string
  readonly isAppPage: boolean
  readonly frames: Map<string, FrameInfo>
  readonly appeared: Map<string, Promise<void>>
  readonly announce: (frame: FrameInfo) => void
  /** The frames whose element lets no scripts run in them. */
  readonly silenced: Set<string>
  /** Which frame asked for the navigation that a frame is about to make. */
  readonly askedBy: Map<string, string>
  /** The address that each frame was last let go to. */
  readonly allowed: Map<string, string>
  /** With the outermost of the frames that each of them knows. */
  readonly sessions: Map<Session, string>
  /** The windows that were asked for last, and whether a person did. */
  readonly opened: Map<string, boolean>
  rules: Pick<ViewRules, 'navigate' | 'login'>
  ownLoad: boolean
}

/** The browser names a page's main frame like its target. */
export async function followFrames(
  connection: Connection,
  session: Session,
  mainFrameId: string,
  script: Tree['script'],
  { isAppPage }: Pick<Tree, 'isAppPage'>,
): Promise<Frames> {
  const frames = createListeners<[FrameInfo]>()
  const tree: Tree = {
    connection,
    mainFrameId,
    // Whoever brings it to a frame may find it there.
    script: `if (globalThis.isWatched !== true) {\nglobalThis.isWatched = true;\n${script}\n}`,
    isAppPage,
    frames: new Map(),
    appeared: new Map(),
    announce: frames.emit,
    silenced: new Set(),
    askedBy: new Map(),
    allowed: new Map(),
    sessions: new Map(),
    opened: new Map(),
    rules: {},
    ownLoad: false,
  }
  tree.frames.set(mainFrameId, { frameId: mainFrameId, parentId: null, name: '', url: '' })
  const stopCatching = catchUnseenDocuments(connection, (request) => {
    const { frameId } = request
    if (frameId === mainFrameId || !tree.frames.has(frameId)) return false
    if (tree.allowed.get(frameId) === addressOf(request)) return false
    void judge(tree, connection.root, request)
    return true
  })
  session.onDetached(stopCatching)
  await Promise.all([
    join(tree, session, mainFrameId),
    session.send('Page.getFrameTree').then(({ frameTree }) => noteTree(tree, frameTree)),
  ])
  return {
    mainFrameId,
    has: (frameId) => tree.frames.has(frameId),
    all: () => [...tree.frames.values()],
    async appeared(frameId) {
      await tree.appeared.get(frameId)
    },
    onFrame: frames.add,
    setRules(rules) {
      tree.rules = rules
      // A frame that goes meanwhile needs none.
      for (const open of tree.sessions.keys()) interceptDocuments(tree, open).catch(() => undefined)
    },
    expectOwnLoad() {
      tree.ownLoad = true
    },
    run: (frameId, expression) => runInFrame(tree, frameId, expression),
    async runWithin(frameId, expression) {
      const inner = [...tree.frames.keys()].filter((id) => isWithin(tree, id, frameId))
      return Promise.all(inner.map((id) => runInFrame(tree, id, expression)))
    },
    isOpenedByPerson(url) {
      // A frame that leaves at the same moment isn't heard any more: a press always is. A browser that
      // can't embed views tells where a window arrived, so one press stands for one unknown address.
      const pressed = [...tree.opened].find(([, isByPerson]) => isByPerson)?.[0]
      const asked = tree.opened.has(url) ? url : (pressed ?? url)
      const isByPerson = tree.opened.get(asked) ?? false
      tree.opened.delete(asked)
      return isByPerson
    },
  }
}

/**
 * Follows the frames that one process draws. A frame of another site, or a sandboxed one, has a
 * process and a session of its own, which starts below the frame that it belongs to.
 */
async function join(tree: Tree, session: Session, rootFrameId: string): Promise<void> {
  tree.sessions.set(session, rootFrameId)
  session.onDetached(() => tree.sessions.delete(session))
  session.on('Page.frameAttached', ({ frameId, parentFrameId }) => {
    tree.frames.set(frameId, { frameId, parentId: parentFrameId, name: '', url: '' })
    tree.appeared.set(frameId, meetFrame(tree, session, frameId))
  })
  session.on('Page.frameNavigated', ({ frame }) => {
    noteUrl(tree, frame.id, frame.url + (frame.urlFragment ?? ''))
    void bringScript(tree, frame.id)
  })
  session.on('Page.frameDetached', ({ frameId, reason }) => {
    if (reason !== 'remove') return
    tree.frames.delete(frameId)
    tree.appeared.delete(frameId)
    tree.silenced.delete(frameId)
    tree.askedBy.delete(frameId)
    tree.allowed.delete(frameId)
  })
  session.on('Page.frameRequestedNavigation', ({ frameId }) => {
    tree.askedBy.set(frameId, rootFrameId)
  })
  session.on('Page.windowOpen', ({ url, userGesture }) => {
    const [oldest] = tree.opened.keys()
    if (tree.opened.size >= MOST_OPENED && oldest !== undefined) tree.opened.delete(oldest)
    tree.opened.set(url, userGesture)
  })
  session.on('Fetch.requestPaused', (request) => void judge(tree, session, request))
  session.on('Fetch.authRequired', (challenge) => void logIn(tree, session, challenge))
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const child = tree.connection.session(sessionId)
    if (targetInfo.type === 'iframe') {
      // The frame, or its first document, may have come before this session.
      const { targetId: id, parentFrameId: parentId, url } = targetInfo
      noteTree(tree, { frame: { id, parentId, url } })
      noteUrl(tree, id, url)
      join(tree, child, id).catch(() => undefined)
    }
    child.tell('Runtime.runIfWaitingForDebugger')
  })
  await Promise.all([
    session.send('Page.enable'),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: tree.script,
      worldName: HIDDEN_WORLD,
      runImmediately: true,
    }),
    tree.isAppPage ||
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: DOES_NOT_PRINT }),
    interceptDocuments(tree, session),
    session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      // A worker is held at its start, too, and would wait forever if it weren't told to go on.
      filter: [{ type: 'iframe' }, { type: 'worker' }],
    }),
  ])
}

const isWithin = (tree: Tree, id: string | null, outer: string): boolean =>
  id === outer || (id !== null && isWithin(tree, tree.frames.get(id)?.parentId ?? null, outer))

/** Where a page's scripts are off the browser leaves out ours, too, but runs what is brought there. */
async function bringScript(tree: Tree, frameId: string): Promise<void> {
  await tree.appeared.get(frameId)
  const isSilent = [...tree.silenced].some((id) => isWithin(tree, frameId, id))
  if (isSilent || frameId === tree.mainFrameId) await runInFrame(tree, frameId, '0')
}

/** Only the session of its own process knows a frame. One that goes meanwhile needs nothing. */
async function runInFrame(tree: Tree, frameId: string, expression: string): Promise<unknown> {
  const run = async (session: Session) => {
    const world = { frameId, worldName: HIDDEN_WORLD }
    const { executionContextId: contextId } = await session.send('Page.createIsolatedWorld', world)
    const ask = async (source: string): Promise<unknown> =>
      (await session.send('Runtime.evaluate', { expression: source, contextId })).result.value
    if ((await ask('globalThis.isWatched')) !== true) await ask(tree.script)
    return ask(expression)
  }
  const around = [...tree.sessions].filter(([, root]) => isWithin(tree, frameId, root))
  return Promise.any(around.map(([session]) => run(session))).catch(() => undefined)
}

interface KnownTree {
  readonly frame: Pick<Protocol.Page.Frame, 'id' | 'parentId' | 'name' | 'url'>
  readonly childFrames?: readonly KnownTree[]
}

/** Notes what was there before us: a pop-up may have loaded by the time that it becomes a view. */
function noteTree(tree: Tree, { frame, childFrames = [] }: KnownTree): void {
  const { id: frameId, parentId = null, name = '', url } = frame
  const known = tree.frames.get(frameId)
  if (!known?.url) tree.frames.set(frameId, { frameId, parentId, name, ...known, url })
  childFrames.forEach((child) => noteTree(tree, child))
}

function noteUrl(tree: Tree, frameId: string, url: string): void {
  const known = tree.frames.get(frameId)
  if (known) tree.frames.set(frameId, { ...known, url })
}

/** A frame is announced with the name that its element bears, which its own events leave out. */
async function meetFrame(tree: Tree, session: Session, frameId: string): Promise<void> {
  const attributes = await readFrameElement(session, frameId).catch(() => null)
  const known = tree.frames.get(frameId)
  // What can't be read has gone already.
  if (attributes === null || !known) return
  if (!/(?:^|\s)allow-scripts(?:\s|$)/i.test(attributes.get('sandbox') ?? 'allow-scripts'))
    tree.silenced.add(frameId)
  const frame = { ...known, name: attributes.get('name') ?? '' }
  tree.frames.set(frameId, frame)
  tree.announce(frame)
}

async function readFrameElement(session: Session, frameId: string): Promise<Map<string, string>> {
  const { backendNodeId } = await session.send('DOM.getFrameOwner', { frameId })
  const { attributes = [] } = (await session.send('DOM.describeNode', { backendNodeId })).node
  const names = attributes.filter((_, at) => at % 2 === 0)
  return new Map(names.map((name, at) => [name, attributes[2 * at + 1] ?? '']))
}

/** Only documents are held: every other request goes its way without passing here. */
async function interceptDocuments({ rules }: Tree, session: Session): Promise<void> {
  if (!rules.navigate && !rules.login) {
    await session.send('Fetch.disable')
    return
  }
  await session.send('Fetch.enable', {
    patterns: [{ resourceType: 'Document' }],
    handleAuthRequests: rules.login !== undefined,
  })
}

const addressOf = ({ request }: Protocol.Fetch.RequestPausedEvent): string =>
  request.url + (request.urlFragment ?? '')

async function judge(
  tree: Tree,
  session: Session,
  paused: Protocol.Fetch.RequestPausedEvent,
): Promise<void> {
  const { requestId, request, frameId, redirectedRequestId } = paused
  const isMainFrame = frameId === tree.mainFrameId
  const initiatorFrameId = tree.askedBy.get(frameId) ?? null
  tree.askedBy.delete(frameId)
  const isOwn = isMainFrame && tree.ownLoad && initiatorFrameId === null
  if (isMainFrame) tree.ownLoad = false
  await tree.appeared.get(frameId)
  const frame = tree.frames.get(frameId)
  const isExempt = isOwn && redirectedRequestId === undefined
  const verdict =
    isExempt || !tree.rules.navigate
      ? 'allow'
      : frame === undefined
        ? 'deny'
        : await tree.rules.navigate({
            url: addressOf(paused),
            frame,
            isMainFrame,
            initiatorFrameId,
          })
  if (verdict === 'allow') {
    tree.allowed.set(frameId, addressOf(paused))
    // What a form has ordered once is not ordered again by who looks at the answer anew.
    const isRepeated = isOwn && request.method === 'POST'
    const asked = isRepeated ? { method: 'GET', postData: '' } : {}
    session.tell('Fetch.continueRequest', { requestId, ...asked })
  } else {
    // An aborted navigation leaves the page as it was.
    const errorReason = verdict === 'deny' ? 'Aborted' : 'BlockedByClient'
    session.tell('Fetch.failRequest', { requestId, errorReason })
  }
}

async function logIn(
  tree: Tree,
  session: Session,
  { requestId, request, authChallenge }: Protocol.Fetch.AuthRequiredEvent,
): Promise<void> {
  const credentials = await tree.rules.login?.({
    url: request.url,
    realm: authChallenge.realm,
    isProxy: authChallenge.source === 'Proxy',
  })
  session.tell('Fetch.continueWithAuth', {
    requestId,
    authChallengeResponse: credentials
      ? { response: 'ProvideCredentials', ...credentials }
      : { response: 'CancelAuth' },
  })
}
