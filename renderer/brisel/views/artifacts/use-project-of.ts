/*
 * Gives a lookup from an artifact to its project, made anew when the projects in the store change.
 * A project id on the artifact decides alone: if no project has it, the answer is undefined and
 * `isArtifactOf` is not tried.
 */
import { useMemo } from 'react'
import { useStore } from '../../../lib/store'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { isArtifactOf } from '../../lib/project-facts'
import type { ProjectRecord } from '../../lib/projects'
import { projects } from '../../state/store/projects'

/** Finds the project in which an artifact was made. */
export function useProjectOf(): (artifact: ArtifactRecord) => ProjectRecord | undefined {
  const all = useStore(projects)
  return useMemo(() => {
    const byId = new Map(all.map((project) => [project.id, project]))
    return (artifact) =>
      artifact.projectId
        ? byId.get(artifact.projectId)
        : all.find((project) => isArtifactOf(artifact, project))
  }, [all])
}
