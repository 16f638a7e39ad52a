/*
 * Loads the preview of a shared artifact while a small modal says so, then takes the modal away
 * and opens the artifact itself. Clearing awaitedShare is the way out both for a finished load and
 * for a person who closes the dialog; a failed load leaves it up with another title.
 */
import { useEffect, useState } from 'react'
import type { JsonRecord } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { Modal, ModalHeader } from '../../../ui'
import { fetchSharedArtifactPreview } from '../../api/artifacts'
import { openArtifact } from '../../state/artifacts/opened'
import { awaitedShare } from '../../state/artifacts/shared-preview'

interface SharedArtifactDialogProps {
  readonly open: boolean
  readonly target: JsonRecord
}

const close = (): void => awaitedShare.set(null)

/** Waits for what another member shares, and gives way to it. */
export function SharedArtifactDialog({ open, target }: SharedArtifactDialogProps) {
  const t = useTexts('artifacts')
  const [refused, setRefused] = useState<JsonRecord | null>(null)
  useEffect(() => {
    if (!open) return
    const loading = new AbortController()
    const { signal } = loading
    fetchSharedArtifactPreview(target, signal).then(
      (artifact) => {
        if (signal.aborted) return
        close()
        openArtifact(artifact)
      },
      () => {
        // Keeps the refused target instead of a flag, so another target shows as loading without
        // any reset.
        if (!signal.aborted) setRefused(target)
      },
    )
    return () => loading.abort()
  }, [open, target])
  const title = t(refused === target ? 'workspace.openReviewFailed' : 'documentPreview.loading')
  return (
    <Modal open={open} onClose={close} size="sm">
      <ModalHeader title={title} onClose={close} />
    </Modal>
  )
}
