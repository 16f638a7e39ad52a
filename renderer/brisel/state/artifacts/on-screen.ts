/** What the agent made and the person has before them, for whoever talks with them about it. */
import { parseJson, type JsonRecord } from '../../../../shared/json'
import { loadArtifactSource } from '../../api/artifact-workspace'
import { normalizeUuid } from '../../lib/artifacts/artifact-keys'
import { isWidgetArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { openArtifactLines, visibleText, widgetExcerpt } from '../../lib/voice/visible-text'
import { besideDocument } from '../beside'
import { inlineStateKey, readInlineArtifactState, serializeState, snapshots } from './inline-cache'
import type { InlineSubmission } from './inline-state'
import { openedArtifact } from './opened'

const MOST_OPEN = 2
const MOST_WIDGETS = 3
const LONGEST_KEY = 200
const LONGEST_TITLE = 300
const MOST_STATE_BYTES = 4096
const MOST_READ = 10

/** Null while one is being read. */
const texts = new Map<string, string | null>()

const hasText = (contentType: string): boolean => /text|json|html|xml/.test(contentType)

async function read(artifact: ArtifactRecord): Promise<string> {
  const { binary, content, contentType } = await loadArtifactSource(artifact)
  if (binary || !hasText(contentType)) return ''
  return contentType.includes('html') ? visibleText(content) : content
}

/** The text of an artifact as far as it is known. Null asks to come back for it. */
export function readText(artifact: ArtifactRecord): string | null {
  const key = `${widgetKey(artifact)} ${artifact.mtime ?? ''}`
  const known = texts.get(key)
  if (known !== undefined) return known
  const [oldest] = texts.keys()
  if (texts.size >= MOST_READ && oldest !== undefined) texts.delete(oldest)
  texts.set(key, null)
  void read(artifact)
    .catch(() => '')
    .then((text) => texts.set(key, text))
  return null
}

const nameOf = ({ path, file_path: filePath }: ArtifactRecord): string =>
  (path ?? filePath ?? '').split('/').at(-1) ?? ''

export function openArtifactTexts(): readonly string[] {
  const open = [openedArtifact.get()?.artifact, besideDocument.get()?.artifact]
  return open
    .filter((artifact) => artifact !== undefined)
    .slice(0, MOST_OPEN)
    .flatMap((artifact) =>
      openArtifactLines({
        title: artifact.title || nameOf(artifact),
        type: artifact.type || (artifact.ext ?? '').replace('.', ''),
        text: readText(artifact),
      }),
    )
}

// --- Small pages ----------------------------------------------------------------------------

export interface OnScreenWidget {
  readonly artifact: ArtifactRecord
  readonly submit: (submission: InlineSubmission) => void
}
const shown = new Set<OnScreenWidget>()

/** Lets the voice agent use a small page. Gives back how to end that. */
export function registerOnScreenWidget(widget: OnScreenWidget): () => void {
  shown.add(widget)
  return () => shown.delete(widget)
}

const widgetKey = (artifact: ArtifactRecord): string => {
  const { id, stableId, slug, canonicalPath, file_path: filePath, path } = artifact
  const own = normalizeUuid(id) ? id : undefined
  return own || stableId || slug || canonicalPath || filePath || path || ''
}

/** The newest first, each page once. */
export function listOnScreenWidgets(): ReadonlyMap<string, OnScreenWidget> {
  const widgets = new Map<string, OnScreenWidget>()
  for (const widget of [...shown].toReversed()) {
    const key = widgetKey(widget.artifact)
    if (key !== '' && !widgets.has(key)) widgets.set(key, widget)
  }
  return widgets
}

export const onScreenWidgets = (): readonly JsonRecord[] =>
  [...listOnScreenWidgets()]
    .filter(([key]) => key.length <= LONGEST_KEY)
    .slice(0, MOST_WIDGETS)
    .map(([key, { artifact }]) => {
      const state = readInlineArtifactState(artifact) ?? null
      const size = new TextEncoder().encode(serializeState(state) ?? '').length
      const isTold = state !== null && size > 0 && size <= MOST_STATE_BYTES
      const snapshot = parseJson(snapshots.get(inlineStateKey(artifact)) ?? '')
      return {
        key,
        title: (artifact.title ?? '').slice(0, LONGEST_TITLE),
        display: isWidgetArtifact(artifact) ? 'widget' : 'inline',
        state: isTold ? state : null,
        excerpt: widgetExcerpt(isTold ? null : snapshot, readText(artifact) ?? ''),
        submittable: true,
      }
    })
