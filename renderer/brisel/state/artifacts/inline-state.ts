/** Keeps what a person does in a small page, between its frames, this page and the server. */
import { diagnostic } from '../../../../shared/diagnostics'
import { isRecord, type JsonRecord, parseJson, textOf } from '../../../../shared/json'
import {
  currentRevisionOf,
  loadArtifactSource,
  NO_PLACE,
  saveArtifactSource,
  workspacePath,
} from '../../api/artifact-workspace'
import { onPageHide } from '../../../lib/page/page-hide'
import { pause } from '../../../lib/pause'
import { refusalStatus } from '../../api/core'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import {
  addFrame,
  inlineStateKey,
  noteSaved,
  readState,
  serializeState,
  snapshots,
  writeState,
} from './inline-cache'

const SCOPE = 'renderer.brisel.components.artifact.useInlineArtifactState'
const LONGEST_MESSAGE = 2000
const SUBMIT_PAUSE_MS = 2000
const SAME_SUBMIT_PAUSE_MS = 30_000
const RETRY_MS = 3000

/** The page that keeps something, as far as this needs it. */
export interface KeepingPage {
  readonly post: (message: { readonly type: string } & JsonRecord) => void
  readonly listen: (hear: (message: JsonRecord) => void) => () => void
}

export interface InlineSubmission {
  readonly state: unknown
  readonly message: string
}

interface KeptFile {
  readonly path: string
  readonly summary: string
  readonly delayMs: number
  /** What any frame of the page had last. */
  readonly newest: () => string | undefined
}

/** A file beside the page. Only the last of several changes is saved, and one after the other. */
function createFile(artifact: ArtifactRecord, { path, summary, delayMs, newest }: KeptFile) {
  let revisionId: string | null = null
  let pending: string | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let saving = Promise.resolve()

  async function put(content: string): Promise<void> {
    const change = { path, content, summary, expectedRevisionId: revisionId }
    const saved = await saveArtifactSource(artifact, change).catch((error: unknown) => {
      const current = currentRevisionOf(error)
      if (!current) throw error
      return saveArtifactSource(artifact, { ...change, expectedRevisionId: current.id })
    })
    revisionId = saved.revision.id
  }
  const flush = () => {
    clearTimeout(timer)
    saving = saving.then(async () => {
      const waiting = pending
      if (waiting === null) return
      const content = newest() ?? waiting
      try {
        await put(content)
        if (pending === waiting) pending = null
        noteSaved(inlineStateKey(artifact), content)
      } catch (error) {
        diagnostic(SCOPE, 'WARNING', `inline_${path.replace('.json', '')}_save_failed`, error)
        clearTimeout(timer)
        if (!NO_PLACE.includes(refusalStatus(error))) timer = setTimeout(flush, RETRY_MS)
      }
    })
    return saving
  }
  return {
    isPending: () => pending !== null,
    flush,
    save(content: string) {
      pending = content
      clearTimeout(timer)
      timer = setTimeout(flush, delayMs)
    },
    async read(): Promise<string> {
      const { revision, content } = await loadArtifactSource(artifact, path)
      revisionId = revision.id
      return content
    },
    /** What still waits leaves at once. */
    saveNow: async () => (pending === null ? undefined : flush()),
  }
}

const isSnapshot = (value: unknown): value is JsonRecord =>
  isRecord(value) && (Array.isArray(value['controls']) || typeof value['text'] === 'string')

const submitted = new Map<string, { readonly at: number; readonly sent: string }>()

/** A press that counted twice, or a page that submits by itself, starts no second turn. */
function maySubmit(key: string, sent: string): boolean {
  const last = submitted.get(key)
  const since = Date.now() - (last?.at ?? Number.NEGATIVE_INFINITY)
  if (since < SUBMIT_PAUSE_MS || (last?.sent === sent && since < SAME_SUBMIT_PAUSE_MS)) {
    diagnostic(SCOPE, 'WARNING', 'inline_submit_dropped')
    return false
  }
  submitted.set(key, { at: Date.now(), sent })
  return true
}

/** Begins to keep what the page holds, until the returned function is called. */
export function keepInlineState(
  artifact: ArtifactRecord,
  page: KeepingPage,
  onSubmit: (submission: InlineSubmission) => void = () => {},
): () => void {
  const key = inlineStateKey(artifact)
  if (key === '') return () => {}
  const hasServer = workspacePath(artifact) !== null
  const stateFile = createFile(artifact, {
    path: 'state.json',
    summary: 'Inline state',
    delayMs: 600,
    newest: () => readState(key)?.content,
  })
  const snapshotFile = createFile(artifact, {
    path: 'snapshot.json',
    summary: 'Inline snapshot',
    delayMs: 1000,
    newest: () => snapshots.get(key),
  })
  /** What the page and the app agree on. */
  let exchanged: string | null = null
  let wasHanded = false
  /** What the page has shown while the server is still asked for what was kept. */
  let early: string | null = null
  let earlySnapshot: string | null = null
  let isReading = false
  let generation = 0

  const hand = (content: string) => {
    const state = parseJson(content)
    if (state === undefined) return
    exchanged = content
    wasHanded = true
    page.post({ type: 'state', state })
  }
  const handKept = () => {
    const kept = readState(key)
    if (kept) hand(kept.content)
    const snapshot = snapshots.get(key)
    if (snapshot) page.post({ type: 'snapshot', snapshot: parseJson(snapshot) })
  }
  const save = hasServer ? (content: string) => stateFile.save(content) : null
  const frame = { receive: (content: string) => content !== exchanged && hand(content), save }

  const adopt = (content: string) => {
    exchanged = content
    const known = readState(key)
    if (known?.content === content && !stateFile.isPending()) return
    writeState(key, { content, unsaved: hasServer }, frame)
    if (!isReading) save?.(content)
  }

  const keepSnapshot = (content: string) => {
    snapshots.set(key, content)
    if (hasServer) snapshotFile.save(content)
  }

  /** Not to know what was kept must not end in writing over it. */
  async function readKept(file: typeof stateFile, mine: number): Promise<string> {
    for (;;) {
      try {
        return await file.read()
      } catch (error) {
        if (NO_PLACE.includes(refusalStatus(error)) || mine !== generation) return ''
        await pause(RETRY_MS)
      }
    }
  }

  async function start(): Promise<void> {
    generation += 1
    const mine = generation
    exchanged = null
    wasHanded = false
    early = null
    earlySnapshot = null
    isReading = hasServer
    const kept = readState(key)
    handKept()
    if (!hasServer) return
    const [state, shown] = await Promise.all(
      [stateFile, snapshotFile].map((file) => readKept(file, mine)),
    )
    if (mine !== generation) return
    isReading = false
    // What the person did here since is newer than what the server has.
    const isNewer = readState(key) !== kept || readState(key)?.unsaved || stateFile.isPending()
    if (state && parseJson(state) !== undefined && !isNewer) {
      writeState(key, { content: state, unsaved: false }, frame)
      if (state !== exchanged) hand(state)
    }
    const known = readState(key)
    if (known?.unsaved) save?.(known.content)
    if (known && !wasHanded) hand(known.content)
    if (early !== null && !wasHanded) adopt(early)
    if (shown && !snapshots.get(key) && isSnapshot(parseJson(shown))) {
      snapshots.set(key, shown)
      page.post({ type: 'snapshot', snapshot: parseJson(shown) })
    }
    if (earlySnapshot !== null && !snapshots.get(key)) keepSnapshot(earlySnapshot)
  }

  const end = page.listen((message) => {
    switch (message['type']) {
      case 'document-start':
        return void start()
      // What led the reader back has set the page anew.
      case 'view-restored':
        return handKept()
      case 'state': {
        const content = serializeState(message['state'])
        if (content === null || content === exchanged) return
        // A page that was handed nothing yet may only show what it begins with. What a person did in it
        // earlier counts for more, and all that follows counts where there is no such thing.
        if (message['handed'] !== false) adopt(content)
        else if (isReading) early = content
        else if (!wasHanded) adopt(content)
        return
      }
      case 'snapshot': {
        const { snapshot } = message
        const content = isSnapshot(snapshot) ? serializeState(snapshot) : null
        if (content === null || content === snapshots.get(key)) return
        if (isReading && !snapshots.get(key)) earlySnapshot = content
        else keepSnapshot(content)
        return
      }
      case 'submit': {
        const content = serializeState(message['state'])
        const text = textOf(message['message']).slice(0, LONGEST_MESSAGE)
        if (content === null || !maySubmit(key, `${content}\n${text}`)) return
        adopt(content)
        void stateFile.flush()
        return onSubmit({ state: message['state'], message: text })
      }
    }
  })
  const remove = addFrame(key, frame)
  const saveNow = () => Promise.all([stateFile.saveNow(), snapshotFile.saveNow()])
  const endWatch = onPageHide(saveNow)
  return () => {
    generation += 1
    end()
    remove()
    endWatch()
    void saveNow()
  }
}
