/**
 * The name of the frame that shows office and PDF files. Installed shells look for the name they
 * were built with while the page updates on its own, so it never changes.
 */
export const PREVIEW_FRAME_NAME = 'brisel-document-preview'
