import type { JsonRecord } from '../../shared/json'
import type { Item } from '../../node/collection'
import type { Home } from './conversations'
import type { PageContent } from './page-content'
import type { Project } from './projects'

/** A file that the agent made, in a folder of its own. */
export interface Artifact extends Item {
  /** The folder's name. No two artifacts share one. */
  readonly slug: string
  readonly title: string
  readonly type: string
  readonly display: 'inline' | 'widget' | null
  readonly folder: string
  readonly file: string
  readonly projectId: string
  readonly originConversationId: string
  readonly createdAt: string
  /** Of all its files, the newest first. */
  readonly revisions: readonly Revision[]
  /** Whose app it is a copy of. */
  readonly receivedFrom?: Sender
  /** An app of somebody else's runs only once its new owner wants that. */
  readonly awaitsLaunch?: true
  /** While it moves: the other one of both folders. */
  readonly leftover?: string
  /** The person's own file that it is a copy of. That one stays as it is. */
  readonly takenFrom?: string
  /** Which other artifact the files beside it were taken from, by their names there. */
  readonly copies?: Readonly<Record<string, string>>
  /** At which a browser found it, the first one first: it keeps by address what people enter. */
  readonly ports?: readonly number[]
}

interface Sender {
  readonly email: string
  /** The id of what was copied. */
  readonly artifact: string
}

export const isLiveApp = ({ type }: Pick<Artifact, 'type'>): boolean =>
  type.startsWith('fullstack-')

export interface Revision {
  readonly id: string
  readonly number: number
  readonly summary: string
  readonly createdAt: string
  readonly path: string
  /** The same for the same content. Older versions have none. */
  readonly hash?: string
}

/** A file that a page shows, by the name under which it does. */
export interface FileBeside {
  readonly name: string
  readonly path: string
}

export interface NewArtifact {
  readonly title: string
  /** The file's name, whose extension says how it is shown. */
  readonly file: string
  readonly content: string | Buffer
  readonly type?: string
  readonly display?: 'inline' | 'widget'
  readonly beside?: readonly FileBeside[]
  readonly takenFrom?: string
}

export interface ArtifactChange {
  readonly path: string
  /** A text is written as its file was before. */
  readonly content: string | Buffer
  readonly summary: string
}

export interface Artifacts {
  /** By the artifact's id. It is one for all versions, and goes with the last. */
  readonly pageContent: PageContent
  /** As the page lists them, the newest first. */
  list(projectId?: string): Promise<readonly JsonRecord[]>
  all(): readonly Artifact[]
  /** How often the list changed since the start. */
  changes(): number
  record(artifact: Artifact): Promise<JsonRecord>
  find(idOrSlug: string): Artifact | undefined
  findByPath(path: string): Artifact | undefined
  madeIn(conversationId: string): readonly Artifact[]
  /** A task that writes a file of the same name again changes its artifact. */
  keep(conversation: Home, file: NewArtifact): Promise<Artifact>
  /** Takes a copy of somebody else's, with all that lies beside it. */
  receive(project: Project, original: Artifact, email: string): Promise<Artifact>
  /** Lets an app run that somebody else made. */
  launch(artifact: Artifact): Promise<void>
  notePort(artifact: Artifact, port: number): Promise<void>
  /** Versions of one file, the newest first. What was changed outside the app is one, too. */
  revisions(artifact: Artifact, path?: string): Promise<readonly Revision[]>
  readRevision(artifact: Artifact, revision: Revision): Promise<Buffer>
  /** Where a version lies. */
  fileOfRevision(artifact: Artifact, revision: Revision): string
  /** Answers false, and changes nothing, when the newest version is not the expected one. */
  save(artifact: Artifact, change: ArtifactChange, expected: string | null): Promise<boolean>
  /**
   * Puts files beside it, where nothing newer is. Copies of other artifacts are renewed from then on.
   * @param isForGaps leaves all that is there
   */
  putBeside(artifact: Artifact, files: readonly FileBeside[], isForGaps?: boolean): Promise<void>
  /** Calls back with each beside which a file has changed. */
  onShownAnew(listener: (artifact: Artifact) => void): void
  /** Lets somebody write in its folder, which stays where it is meanwhile. False when it is gone. */
  writeIn(artifact: Artifact, write: (folder: string) => Promise<void>): Promise<boolean>
  rename(artifact: Artifact, title: string): Promise<void>
  moveTo(project: Project, artifact: Artifact): Promise<void>
  /**
   * Nobody finds them, or writes in them, while `work` deletes their folders and what else is kept about them. What
   * is known of them goes last, and not at all where that fails, or answers why they stay.
   */
  remove<Reason>(
    artifacts: readonly Artifact[],
    work: (now: readonly Artifact[]) => Promise<Reason | null>,
  ): Promise<Reason | null>
}
