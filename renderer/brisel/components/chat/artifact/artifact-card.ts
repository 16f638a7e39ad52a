/** What an artifact's card offers, by where the app runs and what the artifact is. */
import type { PlainTextKey } from '../../../../lib/i18n'
import { sharedTranslator } from '../../../../lib/i18n'
import { plainName } from '../../../../../shared/text/plain-name'
import type { IconName } from '../../../../ui'
import { artifactServeUrl } from '../../../api/artifacts'
import { isDocArtifact } from '../../../lib/artifacts/artifact-files'
import {
  canDownload,
  canPreviewDraft,
  isDocumentFile,
  isInlinePreviewable,
  isLiveApp,
  isPublishableFile,
  isTextFile,
  isWidgetArtifact,
  readArtifact,
  type ArtifactRecord,
} from '../../../lib/artifacts/artifact-kinds'
import { isLiveAppsEnabled } from '../../../lib/feature-flags'
import type { ArtifactStep } from '../../../lib/turn/types'
import { canPreviewDocument } from '../../document-preview/preview-type'
import { artifactIcon } from '../../artifact/rail-artifacts'
import { classifyOutputPath, type OutputPath } from './output-paths'

/**
 * The step's view of an artifact, on top of the path fields, where an empty canonicalPath or a
 * filled actionDisabledReason means that its local file cannot be used.
 */
export interface CardArtifact extends OutputPath {
  readonly record: ArtifactRecord
  readonly title: string
  readonly kind: string
}

/** Reads an artifact as the step tells it that made or changed it. */
export function artifactCardFromStep(step: ArtifactStep, projectPath: string): CardArtifact {
  const { data } = step
  const place = classifyOutputPath(data.file_path || data.path, projectPath)
  // A relative path without a project has no canonicalPath, so the raw path still gives the record
  // a path and an extension.
  const path = place.canonicalPath || place.rawPath
  // Lower case, since artifactKind compares exactly: /work/Plan.XLSX gives .xlsx, and a name
  // without an extension gives an empty string.
  const ext = /\.[a-z0-9]+$/i.exec(path)?.[0].toLowerCase() ?? ''
  const t = sharedTranslator('chat')
  return {
    ...place,
    record: readArtifact({ ...data, path, file_path: path, ext }),
    displayPath: plainName(place.displayPath),
    title: plainName(data.title || step.label) || t('chatView.artifactCard.fallbackTitle'),
    kind: data.action || t('chatView.artifactCard.liveArtifact'),
  }
}

/** A live app is shared with its first publication, and then by its address. */
export function canShareFromCard(
  { record, canonicalPath, actionDisabledReason }: CardArtifact,
  isOrganization: boolean,
): boolean {
  // Outside an organization the file must be usable on this machine; within one its path does not
  // matter.
  const isAway = !isOrganization && (canonicalPath === '' || actionDisabledReason !== '')
  const isOwnApp = isLiveApp(record) && isLiveAppsEnabled() && !record.publishedUrl
  // Unknown capabilities count as permission; only an explicit false forbids.
  const canEdit = record.capabilities?.canEdit !== false
  return isPublishableFile(record) && !isWidgetArtifact(record) && canEdit && !isAway && !isOwnApp
}

export type ArtifactKind =
  | 'page'
  | 'app'
  | 'slides'
  | 'spreadsheet'
  | 'document'
  | 'picture'
  | 'data'
  | 'code'

/**
 * Spreadsheets are missing here because artifactKind tells them by extension before it asks for
 * the icon; an icon without an entry becomes 'document'.
 */
const KIND_OF_ICON: Partial<Readonly<Record<IconName, ArtifactKind>>> = {
  appWindow: 'app',
  globe: 'page',
  slides: 'slides',
  image: 'picture',
  database: 'data',
  code: 'code',
}

/** What people would call it. */
export const artifactKind = (record: ArtifactRecord): ArtifactKind =>
  /^\.(?:xls[xm]?|ods)$/.test(record.ext ?? '')
    ? 'spreadsheet'
    : (KIND_OF_ICON[artifactIcon(record)] ?? 'document')

/** What a click on the card does. */
export type CardMode = 'preview' | 'published' | 'os' | 'download'

export interface CardPlace {
  readonly isOrganization: boolean
  readonly isDesktop: boolean
  /** The app shows artifacts beside the chat. */
  readonly canPreview: boolean
}

const isOffice = (record: ArtifactRecord): boolean => isDocumentFile(record) && !isTextFile(record)

/**
 * Picks the one action for a click; the first match wins. Within an organization the order is
 * preview, published address, download of a draft. Elsewhere it is preview, then the operating
 * system on a desktop or else a download. Null means that a click has nothing to do.
 */
export function cardMode(
  { record }: Pick<CardArtifact, 'record'>,
  place: CardPlace,
): CardMode | null {
  if (place.canPreview && isDocArtifact(record)) return 'preview'
  // A widget's address does not count as published, so it never yields 'published'.
  const isPublished = Boolean(record.publishedUrl) && !isWidgetArtifact(record)
  if (place.isOrganization) {
    // One that only its owner has runs at an address, which the preview shows.
    const isApp = isLiveApp(record) && (isPublished || isLiveAppsEnabled())
    const hasPreview = canPreviewDraft(record) || canPreviewDocument(record) || isApp
    if (place.canPreview && hasPreview) return 'preview'
    if (isPublished) return 'published'
    return record.draftUrl ? 'download' : null
  }
  const hasPreview = isInlinePreviewable(record) || canPreviewDocument(record)
  if (place.canPreview && hasPreview) return 'preview'
  if (place.isDesktop) return 'os'
  return canDownload(record) ? 'download' : null
}

/**
 * The satisfies clause makes a new CardMode without a title fail to compile.
 */
const TITLE_ACTIONS = {
  preview: 'chatView.artifactCard.openPreview',
  published: 'chatView.artifactCard.openShared',
  download: 'chatView.artifactCard.download',
  os: 'chatView.artifactCard.open',
} as const satisfies Record<CardMode, PlainTextKey<'chat'>>

export interface CardOffer {
  readonly mode: CardMode | null
  /** What a click on the title does, or why it does nothing. */
  readonly label: string
  readonly isActionable: boolean
  readonly canOpenOutside: boolean
  readonly canShowInFolder: boolean
  readonly canDownload: boolean
}

export function cardOffer(artifact: CardArtifact, place: CardPlace): CardOffer {
  const t = sharedTranslator('chat')
  const mode = cardMode(artifact, place)
  const { record, canonicalPath, actionDisabledReason } = artifact
  const isOnMachine = canonicalPath !== '' && actionDisabledReason === ''
  // Only actions on a local file need one. A previewable page with a relative path and no project
  // gets mode 'preview', but needsFile is true and isOnMachine false, so the title does nothing
  // and its label gives the reason.
  const needsFile = !place.isOrganization && mode !== 'download' && !isOffice(record)
  const isActionable = mode !== null && (!needsFile || isOnMachine)
  const isLocal = place.isDesktop && !place.isOrganization && isOnMachine
  const none = place.isOrganization
    ? t('chatView.artifactCard.noPreviewNoLink')
    : t('chatView.artifactCard.noDownloadableFile')
  // With a mode it is the path that stands in the way, so its reason is told; without one there is
  // nothing to offer at all.
  const refusal = mode ? actionDisabledReason || t('chatView.artifactCard.noFilePath') : none
  // Opening outside is offered only beside a preview, because in mode 'os' the title does that
  // already; likewise the extra download goes away when the title downloads.
  return {
    mode,
    label: mode && isActionable ? t(TITLE_ACTIONS[mode]) : refusal,
    isActionable,
    canOpenOutside: isLocal && mode === 'preview',
    canShowInFolder: isLocal,
    canDownload: !place.isDesktop && mode !== 'download' && artifactServeUrl(record) !== '',
  }
}
