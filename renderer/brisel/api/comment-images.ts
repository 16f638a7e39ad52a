/** Pictures in comments. They lie with the artifact, and are read with the person's rights. */
import { textOf } from '../../../shared/json'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import { workspaceBase } from './artifact-workspace'
import { apiRecord, authFetch, BASE, route, toApiError } from './core'

/** Answers the name by which a comment refers to it. */
export async function uploadCommentImage(artifact: ArtifactRecord, file: File): Promise<string> {
  const body = new FormData()
  body.append('file', file)
  const answer = await apiRecord(`${workspaceBase(artifact)}/comment-images`, {
    method: 'POST',
    body,
  })
  return textOf(answer['id'])
}

export async function fetchCommentImage(artifact: ArtifactRecord, id: string): Promise<Blob> {
  const path = workspaceBase(artifact) + route`/comment-images/${id}`
  const response = await authFetch(BASE + path)
  if (!response.ok) throw await toApiError(response, `API ${path} returned ${response.status}`)
  return response.blob()
}
