/*
 * Shapes loose records into artifacts and sorts them by what can be done with them. Records go
 * through `readArtifact`; the tests then look at the file extension, the display mode, the type
 * and the addresses of the result. Small tests are combined into broader ones, and they take null
 * or undefined too and answer false for it. Nothing here keeps state.
 */
import { type JsonRecord, textOf } from '../../../../shared/json'
import { plainName } from '../../../../shared/text/plain-name'
import { shaped, type Shaped } from '../records'

/**
 * Serves twice: `shaped` reads records by it, and `ArtifactRecord` is derived from it, for which
 * `as const` has to keep the literal kinds.
 */
const ARTIFACT = {
  id: 'text',
  stableId: 'text',
  slug: 'text',
  title: 'text',
  kind: 'text',
  type: 'text',
  format: 'text',
  /** With its dot, in any case. */
  ext: 'text',
  display: 'text',
  metadata: 'record',
  path: 'text',
  file_path: 'text',
  canonicalPath: 'text',
  folder: 'text',
  primary: 'text',
  htmlPath: 'text',
  projectId: 'text',
  projectName: 'text',
  /** Where the local server shows it, and its state that is not published yet. */
  serveUrl: 'text',
  draftUrl: 'text',
  publishedUrl: 'text',
  accessMode: 'text',
  artifactKey: 'text',
  originConversationId: 'text',
  /** Shown as it is; `mtime` is in milliseconds. */
  updated: 'text',
  mtime: 'number',
  modified: 'flag',
  receivedFrom: 'record',
  capabilities: 'record',
} as const

/** Something that the agent made, as the local server lists it. */
export type ArtifactRecord = Shaped<typeof ARTIFACT>

export function readArtifact(record: JsonRecord): ArtifactRecord {
  const artifact = shaped(record, ARTIFACT)
  return artifact.title ? { ...artifact, title: plainName(artifact.title) } : artifact
}

export const IMAGE_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.svg'] as const
/**
 * `.txt` and `.csv` are in the list of text files too, so a `.csv` passes as a document and as
 * text.
 */
export const DOCUMENT_EXTENSIONS = ['.pdf', '.docx', '.xlsx', '.pptx', '.csv', '.txt'] as const
export const TEXT_EXTENSIONS = ['.md', '.txt', '.csv'] as const
export const WEB_OPENABLE_EXTENSIONS = ['.md', '.txt', '.pdf'] as const
export const LIVE_APP_TYPES = ['fullstack-stateless-app', 'fullstack-stateful-app'] as const

type Maybe = ArtifactRecord | null | undefined
type Test = (artifact: Maybe) => boolean

export const artifactExtension = (artifact: Maybe): string => textOf(artifact?.ext).toLowerCase()
export const artifactPathLower = (artifact: Maybe): string => textOf(artifact?.path).toLowerCase()

/**
 * The record's own display wins over the one in its metadata. Spaces and case do not matter: `
 * Widget ` becomes `widget`.
 */
export const artifactDisplay = (artifact: Maybe): string =>
  textOf(artifact?.display || artifact?.metadata?.['display'])
    .trim()
    .toLowerCase()

/**
 * Either the extension or the end of the path is enough. Both are compared in small letters, so
 * the lists have to be written that way: `/a/LOGO.SVG` matches `.svg`, while `/a/b.htm` does not
 * match `.html`.
 */
const hasExtension =
  (...extensions: readonly string[]): Test =>
  (artifact) => {
    const own = artifactExtension(artifact)
    const path = artifactPathLower(artifact)
    return extensions.some((extension) => own === extension || path.endsWith(extension))
  }
const any =
  (...tests: readonly Test[]): Test =>
  (artifact) =>
    tests.some((test) => test(artifact))

/**
 * These are built while the module loads, so a test has to stand above those that combine it.
 */
export const isHtmlArtifact = hasExtension('.html')
export const isImageArtifact = hasExtension(...IMAGE_EXTENSIONS)
export const isDocumentFile = hasExtension(...DOCUMENT_EXTENSIONS)
export const isTextFile = hasExtension(...TEXT_EXTENSIONS)
export const isPublishableFile = any(isHtmlArtifact, hasExtension('.md'), isDocumentFile)
export const isPageOrTextArtifact = any(isHtmlArtifact, isTextFile)
export const isInlinePreviewable = any(isPageOrTextArtifact, isImageArtifact)
/** What a hosted page can open outside the app. */
export const isWebOpenable = any(
  isHtmlArtifact,
  isImageArtifact,
  hasExtension(...WEB_OPENABLE_EXTENSIONS),
)

/** Widgets live in the chat: lists of artifacts leave them out. */
export const isWidgetArtifact: Test = (artifact) => artifactDisplay(artifact) === 'widget'
export const isEmbeddedArtifact: Test = (artifact) =>
  isWidgetArtifact(artifact) || artifactDisplay(artifact) === 'inline'

/** An application of its own, with a server behind it. */
export const isLiveApp: Test = (artifact) => LIVE_APP_TYPES.some((type) => type === artifact?.type)

/**
 * A live app counts as having no draft even with a `draftUrl`, which also keeps it out of
 * `canPreviewDraft`.
 */
export const hasDraft: Test = (artifact) => Boolean(artifact?.draftUrl) && !isLiveApp(artifact)
export const canPreviewDraft: Test = (artifact) =>
  hasDraft(artifact) && isPageOrTextArtifact(artifact)
export const canDownload: Test = (artifact) =>
  Boolean(artifact?.serveUrl || artifact?.draftUrl) && !isLiveApp(artifact)
