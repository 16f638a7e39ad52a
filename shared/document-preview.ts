/**
 * The name of the frame that shows office and PDF files. Installed shells look for the name they
 * were built with while the page updates on its own, so it never changes.
 */
export const PREVIEW_FRAME_NAME = 'brisel-document-preview'

export const PREVIEW_TYPES = ['docx', 'pdf', 'pptx', 'xlsx'] as const
export type PreviewType = (typeof PREVIEW_TYPES)[number]

const MIB = 1024 * 1024

/** What a preview takes on. The page's texts name the same figures. */
export const DOCUMENT_PREVIEW_LIMITS = Object.freeze({
  maxBytes: 32 * MIB,
  maxInflatedBytes: 256 * MIB,
  maxZipEntryInflatedBytes: 64 * MIB,
  maxZipEntries: 10_000,
  maxSheetRows: 2000,
  maxSheetColumns: 200,
  maxSheets: 256,
  maxSheetCellCharacters: 1000,
  maxNumberFormatLength: 255,
  maxDocxNodes: 2 * MIB,
  maxDocxFontUrlCharacters: 16 * MIB,
  maxPicturePixels: 64 * MIB,
  maxPdfPages: 500,
  maxPdfCanvasPixels: 16 * MIB,
  maxPdfCanvasSide: 16_384,
  maxPdfCanvasesAlive: 6,
  maxSlides: 300,
  maxSlideElements: 100_000,
  readyTimeoutMs: 10_000,
  progressTimeoutMs: 20_000,
})

export type PreviewLimits = Readonly<Record<keyof typeof DOCUMENT_PREVIEW_LIMITS, number>>

/** Phones and tablets give a page less memory for its pictures. */
export const documentPreviewLimits = ({ touch }: { readonly touch: boolean }): PreviewLimits =>
  touch ? { ...DOCUMENT_PREVIEW_LIMITS, maxPdfCanvasPixels: 4 * MIB } : DOCUMENT_PREVIEW_LIMITS

/** The tag by which the page tells the frame its token. */
export const PREVIEW_TOKEN_NAME = 'brisel-preview-token'

/** Why a frame gives up. That it takes too long is for the page to say. */
export type FrameErrorCode =
  | 'too-large'
  | 'zip-limit'
  | 'parse-failed'
  | 'unsupported'
  | 'protected'
  | 'internal'
export type FrameLimit =
  | 'maxInflatedBytes'
  | 'maxZipEntryInflatedBytes'
  | 'maxZipEntries'
  | 'maxDocxNodes'

export interface RenderSummary {
  readonly type: PreviewType
  /** How many sheets, pages or slides are shown. */
  readonly units: number
  /** Whether the file has more than that. */
  readonly truncated: boolean
}

/** The app's look, as far as a document takes it on. */
export interface FrameLook {
  readonly language: string
  /** What stands in place of a picture that no preview can draw. */
  readonly notShown: string
  readonly scheme: 'light' | 'dark'
  /** Custom properties of the app's page, by their names. */
  readonly properties: Readonly<Record<string, string>>
}
