/** What is known of an artifact's publication, and how answers of the server change it. */
import { asRecord, flagOrNull, type JsonRecord, textOf } from '../../../../shared/json'
import type { ArtifactVersion } from '../../api/publishing/publishing'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import { effectiveAccessMode, type ArtifactAccessPayload } from '../../lib/sharing/access-form'
import {
  knownAudience,
  ownerOnlyAudience,
  readAccessWire,
  readAudienceRecord,
} from '../../lib/sharing/audience'

type Ids = readonly string[]

/** Who can open it, by the names that artifacts' records have for it. Null where it is not known. */
export type AccessFields = {
  readonly accessMode: string
  readonly accessPassword: string
  readonly accessEmails: Ids | null
  readonly allowedTeamIds: Ids | null
  readonly allowedUserIds: Ids | null
  readonly orgAllowed: boolean | null
  readonly ownerOnly: boolean | null
}

export type PublishPhase = 'idle' | 'publishing' | 'updating' | 'unpublishing' | 'activating'

export type PublishState = AccessFields & {
  /** Empty while it is not published. */
  readonly publishedUrl: string
  readonly artifactKey: string
  readonly reportId: string
  /** There are changes that the published page does not show. */
  readonly modified: boolean
  /** The server has said who can open it. */
  readonly accessLoaded: boolean
  readonly accessLoadFailed: boolean
  readonly phase: PublishPhase
  readonly error: string
  /** What the person has to know of links that can still be opened. */
  readonly notice: string
  /** False for pages of a time before the server wrote down who shared them. */
  readonly linkOwnerRecorded: boolean | null
  /** Their credentials would go with the page, and nobody approved that yet. */
  readonly pendingDatasources: readonly JsonRecord[]
  readonly versions: readonly ArtifactVersion[]
}

const UNKNOWN = {
  accessEmails: null,
  allowedTeamIds: null,
  allowedUserIds: null,
  orgAllowed: null,
  ownerOnly: null,
}
const FOR_ALL = {
  accessEmails: [],
  allowedTeamIds: [],
  allowedUserIds: [],
  orgAllowed: false,
  ownerOnly: false,
}

/** Of a record that the server sent. Without a word about the owner, an empty audience is theirs alone. */
export function accessIn(record: JsonRecord): AccessFields {
  const accessMode = effectiveAccessMode(record)
  const accessPassword = textOf(record['accessPassword'])
  const audience = knownAudience(record)
  if (!audience) return { accessMode, accessPassword, ...UNKNOWN }
  const { emails, teamIds, userIds, orgAllowed } = audience
  const isRestricted = accessMode === 'restricted'
  return {
    accessMode,
    accessPassword,
    accessEmails: emails,
    allowedTeamIds: teamIds,
    allowedUserIds: userIds,
    orgAllowed,
    ownerOnly: isRestricted && ownerOnlyAudience(record) === true,
  }
}

/** Lists leave out who can open it. */
const hasAccess = (artifact: JsonRecord): boolean =>
  typeof artifact['accessMode'] === 'string' || typeof artifact['accessProtected'] === 'boolean'

export const initialState = (artifact: ArtifactRecord, orgMode: boolean): PublishState => ({
  ...accessIn(artifact),
  publishedUrl: artifact.publishedUrl ?? '',
  artifactKey: artifact.artifactKey ?? '',
  reportId: textOf(artifact['reportId']),
  modified: artifact.modified === true,
  accessLoaded: !orgMode && hasAccess(artifact),
  accessLoadFailed: false,
  phase: 'idle',
  error: '',
  notice: '',
  linkOwnerRecorded: flagOrNull(artifact['linkOwnerRecorded']),
  pendingDatasources: [],
  versions: [],
})

/** After it was published. What the answer leaves out is as it was asked for. */
export function publishedState(
  answer: JsonRecord,
  access: ArtifactAccessPayload,
  before: PublishState,
): Partial<PublishState> & AccessFields {
  const accessMode = textOf(answer['accessMode']) || access.mode || 'public'
  const result = asRecord(answer['result'])
  const told = readAudienceRecord(answer)
  const asked = readAccessWire(access)
  const isRestricted = accessMode === 'restricted'
  return {
    publishedUrl: textOf(answer['url']),
    accessMode,
    accessPassword: accessMode === 'password' ? textOf(access['password']) : '',
    ...(isRestricted
      ? {
          accessEmails: told.emails ?? asked.emails,
          allowedTeamIds: told.teamIds ?? asked.teamIds,
          allowedUserIds: told.userIds ?? asked.userIds,
          orgAllowed: told.orgAllowed ?? asked.orgAllowed,
          ownerOnly: told.ownerOnly ?? asked.ownerOnly,
        }
      : FOR_ALL),
    artifactKey: textOf(answer['artifactKey']) || before.artifactKey,
    reportId: textOf(result['report_id']) || before.reportId,
    // Who shares it for the first time sends it along. Later, only who can open it changes.
    modified: before.publishedUrl !== '' && before.modified,
    accessLoaded: true,
    accessLoadFailed: false,
    linkOwnerRecorded: true,
    pendingDatasources: [],
  }
}

/** What the server says of it now. Null where it keeps to itself who can open it. */
export function readState(answer: JsonRecord, orgMode: boolean): Partial<PublishState> | null {
  if (orgMode && !knownAudience(answer)) return null
  const artifactKey = textOf(answer['artifactKey'])
  const reportId = textOf(answer['reportId'])
  return {
    ...accessIn(answer),
    ...(artifactKey && { artifactKey }),
    ...(reportId && { reportId }),
    ...(!orgMode && {
      publishedUrl: textOf(answer['publishedUrl']),
      modified: answer['modified'] === true,
      linkOwnerRecorded: flagOrNull(answer['linkOwnerRecorded']),
    }),
    accessLoaded: true,
    accessLoadFailed: false,
  }
}

/** What lists and other screens show of it. */
export const recordFields = (state: PublishState): JsonRecord => ({
  publishedUrl: state.publishedUrl,
  reportId: state.reportId,
  modified: state.modified,
  accessMode: state.accessMode,
  accessProtected: state.accessMode === 'password',
  accessPassword: state.accessPassword,
  accessEmails: state.accessEmails,
  allowedTeamIds: state.allowedTeamIds,
  allowedUserIds: state.allowedUserIds,
  orgAllowed: state.orgAllowed,
  ownerOnly: state.ownerOnly,
  ...(state.artifactKey && { artifactKey: state.artifactKey }),
})
