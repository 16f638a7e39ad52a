/** What stands beside the artifact, above all the writing in it. */
import { sharedTranslator } from '../../../lib/i18n'
import { createStore, type Store } from '../../../lib/store'
import type { ViewRecord } from '../../../../shared/web-page/preview-view'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { handStateTo } from '../../state/artifacts/inline-cache'
import { inlineDraftAssets } from '../../state/artifacts/inline-draft'
import { readLayer, rememberLayer, type ViewerLayer } from '../../state/artifacts/viewer-layers'
import { isDirty, type Workspace } from '../../state/artifacts/workspace'
import { confirm } from '../../state/dialogs'
import { createCanvas, type Canvas } from './edit/canvas'
import type { PageLoading } from './page-loading'

export interface Layers {
  readonly shown: Store<ViewerLayer | null>
  /** Opens it, or closes the one that is open. Asks before typed changes would be lost. */
  readonly toggle: (layer: ViewerLayer) => void
  readonly canvas: Canvas
  /** A page's source is open in place of the page. */
  readonly isSourceShown: Store<boolean>
}

export function createLayers(
  artifact: ArtifactRecord,
  workspace: Workspace,
  { reader, load }: PageLoading,
  opensWith: ViewerLayer | null = null,
): Layers {
  const shown = createStore(opensWith ?? readLayer())
  /** Where the person is in the page that they write in. */
  let editedView: ViewRecord | null = null
  const canvas = createCanvas({
    text: () => workspace.state.get().draft,
    onEdit: workspace.edit,
    onSave: (text) => void workspace.save(text),
    onView(view) {
      editedView = view
    },
    withAssets: (html) => inlineDraftAssets(html, artifact.draftUrl ?? ''),
    // What led the page there has pressed what the state holds already.
    onLed: (frame) => handStateTo(frame, artifact),
  })

  async function change(layer: ViewerLayer): Promise<void> {
    const before = shown.get()
    if (before === 'source' && !(await discardChanges(workspace))) return
    const next = before === layer ? null : layer
    // A page opens to write in where it was read, and to read where it was written in.
    const { view } = reader.place.get()
    if (next === 'source' && view) canvas.showView(view)
    if (before === 'source' && editedView) load(editedView)
    rememberLayer(next)
    shown.set(next)
  }
  return {
    shown,
    toggle: (layer) => void change(layer),
    canvas,
    isSourceShown: createStore(false),
  }
}

/** Answers false when the person would rather go on with them. */
async function discardChanges(workspace: Workspace): Promise<boolean> {
  if (!isDirty(workspace.state.get())) return true
  const t = sharedTranslator('artifacts')
  const goesOn = await confirm({
    title: t('layers.sourceOffPrompt.title'),
    message: t('layers.sourceOffPrompt.message'),
    confirmLabel: t('layers.sourceOffPrompt.confirmLabel'),
    cancelLabel: t('viewer.keepEditing'),
    destructive: true,
  })
  if (goesOn) workspace.discard()
  return goesOn
}
