import { artifactTitle } from '../../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import { openDialog } from '../../../state/dialogs'

/** Only for an app that `canShareLiveApp`. */
export function openLiveAppShare(artifact: ArtifactRecord): void {
  const { projectId = '', slug = '' } = artifact
  void openDialog(
    'live-app-share',
    async () => (await import('./LiveAppShareDialog')).LiveAppShareDialog,
    { app: { projectId, slug, title: artifactTitle(artifact) } },
  )
}
