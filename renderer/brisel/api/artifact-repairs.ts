/** Changes that the agent makes for a comment. Each waits for the person's word. */
import { asList, asRecord, type JsonRecord, textOf } from '../../../shared/json'
import type { ArtifactRecord } from '../lib/artifacts/artifact-kinds'
import {
  readRepair,
  readRevision,
  workspaceBase,
  type Repair,
  type Revision,
} from './artifact-workspace'
import { apiRecord, route, sending } from './core'

export interface RepairAnswer {
  readonly repair: Repair | null
  /** The versions without and with the change, while it waits. */
  readonly before: Revision | null
  readonly after: Revision | null
  /** What the agent is to be told of a new one. */
  readonly prompt: string
}

function readAnswer(answer: JsonRecord): RepairAnswer {
  const compare = asRecord(answer['compare'])
  return {
    repair: readRepair(answer['repair']),
    before: readRevision(compare['before']),
    after: readRevision(compare['after']),
    prompt: textOf(answer['prompt']),
  }
}

export const requestAgentRepair = async (
  artifact: ArtifactRecord,
  request: {
    readonly expectedRevisionId: string
    readonly commentThreadId: string
    readonly selector: unknown
    readonly thread: readonly JsonRecord[]
    readonly conversationId: string | null
    readonly previewErrors: readonly unknown[]
  },
): Promise<RepairAnswer> =>
  readAnswer(await apiRecord(`${workspaceBase(artifact)}/agent-repairs`, sending('POST', request)))

const pathOf = (artifact: ArtifactRecord, id: string): string =>
  workspaceBase(artifact) + route`/agent-repairs/${id}`

export const getAgentRepair = async (artifact: ArtifactRecord, id: string): Promise<RepairAnswer> =>
  readAnswer(await apiRecord(pathOf(artifact, id)))

/** Ends it, and takes back what it changed, unless that was `superseded`. */
export const discardAgentRepair = async (
  artifact: ArtifactRecord,
  id: string,
): Promise<Repair | null> =>
  readRepair(
    await apiRecord(`${pathOf(artifact, id)}/cancel`, sending('POST', { discardReady: true })),
  )

/** Gives up what was begun for a comment. Answers what that ended. */
export const releaseAgentRepairs = async (
  artifact: ArtifactRecord,
  commentThreadId: string,
): Promise<readonly Repair[]> => {
  const path = `${workspaceBase(artifact)}/agent-repairs/release`
  const { released } = await apiRecord(path, sending('POST', { commentThreadId }))
  return asList(released).flatMap((one) => readRepair(one) ?? [])
}

/** @param expectedHeadRevisionId the version that the person knows to be in force */
export const decideAgentRepair = async (
  artifact: ArtifactRecord,
  id: string,
  status: 'accepted' | 'rejected',
  expectedHeadRevisionId: string | null,
): Promise<Repair | null> => {
  const decision = sending('POST', { status, expectedHeadRevisionId })
  return readRepair(await apiRecord(`${pathOf(artifact, id)}/decision`, decision))
}
