/**
 * What the chat gives to the cards and texts inside it. A card never imports the view: outside a chat
 * each of these is null, and the card leaves out what it would have been for.
 */
import { createContext } from 'react'
import type { ViewRecord } from '../../../../shared/web-page/preview-view'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import type { BrowserControls } from '../../state/browser/controls'

/** The browser that the person and the agent share. Null where none is offered. */
export const BrowserContext = createContext<BrowserControls | null>(null)

/** Where the images that the agent made lie, and how to look at one. */
export interface ImageSource {
  readonly projectName: string | null
  readonly projectPath: string
  readonly onOpen: ((path: string) => void) | null
}
export const ImageSourceContext = createContext<ImageSource>({
  projectName: null,
  projectPath: '',
  onOpen: null,
})

/** Opens what the agent made beside the chat. */
export interface ArtifactOpener {
  /** @param view where in it the person is */
  readonly open: (artifact: ArtifactRecord, view?: ViewRecord | null) => void
  /** Of the one that is open. */
  readonly shownPath: string | null
  /** Null where sharing is not offered. */
  readonly share: ((artifact: ArtifactRecord) => void) | null
}
export const ArtifactOpenerContext = createContext<ArtifactOpener | null>(null)
