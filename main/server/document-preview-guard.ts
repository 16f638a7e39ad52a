import { PREVIEW_FRAME_NAME } from '../../shared/document-preview'
import type { ApiRequest, FrameInfo, Navigation, View } from '../../shell/types'

/**
 * Office and PDF files are drawn in a frame of the main page. What runs there came out of a file,
 * so it must lead nowhere: no navigation of its own, and no token for the local server. Whatever
 * cannot be told about a frame counts against it.
 */
export interface DocumentPreviewGuard {
  /** Whether a request of the main page may go on in the app's name. */
  mayCarryServerToken(request: Pick<ApiRequest, 'isMainFrame'>): boolean
  navigate(navigation: Navigation): 'allow' | 'deny'
}

const INLINE_ADDRESS = 'about:srcdoc'

/** To be called before the page loads anything, so that no frame appears unseen. */
export function guardDocumentPreviewFrames(page: Pick<View, 'onFrame'>): DocumentPreviewGuard {
  const parents = new Map<string, string>()
  const previews = new Set<string>()
  let mainFrameId: string | null = null

  const see = ({ frameId, parentId, name }: FrameInfo) => {
    if (parentId === null) {
      mainFrameId = frameId
      return
    }
    // The first frame that appears can only lie directly in the page.
    mainFrameId ??= parentId
    parents.set(frameId, parentId)
    if (name === PREVIEW_FRAME_NAME) previews.add(frameId)
  }
  page.onFrame(see)

  const isInPreview = (frameId: string): boolean => {
    if (frameId === mainFrameId) return false
    const parentId = parents.get(frameId)
    return parentId === undefined || previews.has(frameId) || isInPreview(parentId)
  }
  const isTopInlineDocument = ({ url, parentId }: FrameInfo) =>
    parentId === mainFrameId && /^about:srcdoc(?:[?#]|$)/.test(url)

  return {
    // Frames show what agents made and what files held. They read it at addresses that need no key.
    mayCarryServerToken: ({ isMainFrame }) => isMainFrame,
    navigate({ url, frame, isMainFrame, initiatorFrameId }) {
      see(frame)
      if (initiatorFrameId !== null && isInPreview(initiatorFrameId)) return 'deny'
      if (isMainFrame || url === INLINE_ADDRESS) return 'allow'
      return isTopInlineDocument(frame) || isInPreview(frame.frameId) ? 'deny' : 'allow'
    },
  }
}
