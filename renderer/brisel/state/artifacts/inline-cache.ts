/**
 * What small pages remember of what a person did in them. Every frame that shows the same page shares
 * it, and one that opens again finds it.
 */
import { parseJson } from '../../../../shared/json'
import { artifactUuid } from '../../lib/artifacts/artifact-keys'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'

const MOST_BYTES = 32_768
const MOST_KEPT = 50

/** Drops what was written longest ago. */
function createCache<Value>() {
  const entries = new Map<string, Value>()
  return {
    get: (key: string): Value | undefined => entries.get(key),
    set(key: string, value: Value): void {
      entries.delete(key)
      entries.set(key, value)
      const [oldest] = entries.keys()
      if (entries.size > MOST_KEPT && oldest !== undefined) entries.delete(oldest)
    },
  }
}

interface KeptState {
  readonly content: string
  /** The server does not have it yet. */
  readonly unsaved: boolean
}

/** One of the frames that show a page. */
export interface LiveFrame {
  readonly receive: (content: string) => void
  /** Null where there is nowhere to save. */
  readonly save: ((content: string) => void) | null
}

const states = createCache<KeptState>()
export const snapshots = createCache<string>()
const frames = new Map<string, Set<LiveFrame>>()

/** Empty for a page that nothing can be remembered for. */
export function inlineStateKey(artifact: ArtifactRecord): string {
  const id = artifactUuid(artifact)
  if (id) return `${artifact.projectId ?? ''}|${id}`
  const path = artifact.canonicalPath || artifact.file_path || artifact.path
  return path ? `path|${path}` : ''
}

/** Null for what is no JSON, or more than a page should remember. */
export function serializeState(value: unknown): string | null {
  try {
    const text = JSON.stringify(value ?? null)
    return new TextEncoder().encode(text).length <= MOST_BYTES ? text : null
  } catch {
    return null
  }
}

export const readState = (key: string): KeptState | undefined => states.get(key)

/** @param from has it already */
export function writeState(key: string, state: KeptState, from: LiveFrame | null = null): void {
  states.set(key, state)
  for (const frame of frames.get(key) ?? []) if (frame !== from) frame.receive(state.content)
}

export function noteSaved(key: string, content: string): void {
  if (states.get(key)?.content === content) states.set(key, { content, unsaved: false })
}

export function addFrame(key: string, frame: LiveFrame): () => void {
  const shown = frames.get(key) ?? new Set()
  frames.set(key, shown.add(frame))
  return () => {
    shown.delete(frame)
    if (shown.size === 0) frames.delete(key)
  }
}

/** Changes what a page on the screen holds. Answers whether one took it. */
export function setInlineArtifactState(artifact: ArtifactRecord, value: unknown): boolean {
  const key = inlineStateKey(artifact)
  const content = serializeState(value)
  const shown = [...(frames.get(key) ?? [])]
  if (key === '' || content === null || shown.length === 0) return false
  const saver = shown.find(({ save }) => save !== null)
  writeState(key, { content, unsaved: saver !== undefined })
  saver?.save?.(content)
  return true
}

/** Gives a page that changes nothing of it what is remembered, once the page has loaded. */
export function handStateTo(frame: HTMLIFrameElement | null, artifact: ArtifactRecord): void {
  const state = readInlineArtifactState(artifact)
  if (state === undefined) return
  // The page has no origin of its own that could be named here.
  frame?.contentWindow?.postMessage({ source: 'vekko-preview-parent', type: 'state', state }, '*')
}

/** Undefined where nothing is remembered. */
export const readInlineArtifactState = (artifact: ArtifactRecord): unknown =>
  parseJson(states.get(inlineStateKey(artifact))?.content ?? '')
