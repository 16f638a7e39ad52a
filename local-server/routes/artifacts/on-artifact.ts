import type { Call } from '../../../node/http/calls'
import { notFound, type Reply } from '../../../node/http/replies'
import type { Artifact } from '../../store/artifacts'
import type { Stores } from '../../stores'

/** Makes handlers for what a request's address names. */
export const forArtifacts =
  ({ artifacts }: Stores) =>
  (act: (artifact: Artifact, call: Call) => Promise<Reply>) =>
  (call: Call) => {
    const artifact = artifacts.find(call.params.id ?? '')
    return artifact ? act(artifact, call) : notFound('This artifact')
  }
