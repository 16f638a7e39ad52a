import { useEffect, useEffectEvent } from 'react'
import { endAll } from '../../../lib/end-all'
import { isEmbeddedArtifact, type ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { inlineArtifactSubmission } from '../../lib/artifacts/artifact-note'
import { keepInlineState, type InlineSubmission } from '../../state/artifacts/inline-state'
import { registerOnScreenWidget } from '../../state/artifacts/on-screen'
import { sendFromArtifact } from '../../state/send/from-artifact'
import { tellUnsent } from '../../state/send/tell-unsent'
import type { PagePort } from './page-port'

/** Keeps what a person does in a small page, and sends it to the agent when they say so. */
export function useInlineState(
  artifact: ArtifactRecord,
  page: PagePort,
  taskId: string | null,
  onSent: () => void = () => {},
): void {
  const submit = useEffectEvent(({ state, message }: InlineSubmission) => {
    const prompt = inlineArtifactSubmission(artifact, message, state)
    void sendFromArtifact({ artifact, prompt, conversationId: taskId }).then(onSent, tellUnsent)
  })
  const start = useEffectEvent(() => {
    const send = (sent: InlineSubmission) => submit(sent)
    return endAll([
      keepInlineState(artifact, page, send),
      registerOnScreenWidget({ artifact, submit: send }),
    ])
  })
  const isKept = isEmbeddedArtifact(artifact)
  const { id, path } = artifact
  useEffect(() => (isKept ? start() : undefined), [isKept, id, path, page])
}
