/*
 * Maps each listed route to the type of its answer and looks answers up by the route's exact text.
 * 'GET /coding/sessions/{id}' gives TaskAnswer, while the same path with a real id filled in
 * matches no key and gives unknown, so callers have to pass the pattern. The names in braces are
 * taken out one at a time: '/coding/sessions/{id}/queue/{instruction}' yields 'id', then the rest
 * of the path yields 'instruction', and a path without braces ends in never. Small shapes that
 * several routes share are declared below the table.
 */
import type { JsonRecord } from '../json'
import type { SettingRow } from '../settings'
import type { Texts } from './coding/texts'
import type {
  Computer,
  Engine,
  Inspection,
  RecoveryOption,
  WorkspaceModes,
  WorkspaceUsage,
} from './coding/computers'
import type { CodingEvent, TerminalAnswer, TerminalSnapshot } from './coding/events'
import type { FileWindow, FolderEntry, Mention, SearchHit } from './coding/files'
import type {
  Availability,
  FolderCheck,
  GitHubRepository,
  Integration,
  Project,
  RepositoryStatus,
  Resource,
  SourceContext,
  WorkItem,
} from './coding/projects'
import type {
  ChangedFile,
  CheckResult,
  Delivery,
  DeliveryPlan,
  FixClaim,
  Preview,
  ProjectAction,
  PullRequestStatus,
} from './coding/review'
import type { TaskAnswer } from './coding/session'
import type {
  Extensions,
  LibraryDocument,
  PersonalSkill,
  PlaybookStatus,
  SkillLibraryPage,
  SkillSource,
} from './coding/skills'

/**
 * What the local server answers, by its routes. Its handlers and the page's requests take their types
 * from here, so that a changed answer fails to compile on both sides. A route that is not listed yet
 * moves in when its subject is next worked on.
 */
export interface ServerAnswers {
  'GET /settings/': readonly SettingRow[]
  'PUT /settings/': { readonly updated: readonly string[] }
  'PUT /settings/{key}': { readonly updated: readonly string[] }
  'POST /settings/validate': {
    /**
     * The type allows any pairing of this with configReady, so a reader can't work out one from
     * the other.
     */
    readonly status: 'ok' | 'error'
    readonly configReady: boolean
    readonly configError: string
    /** Whose model answers. */
    readonly provider: string
  }
  'POST /settings/test-providers': ProviderTests
  'GET /settings/reveal-key/{name}': { readonly value: string }

  'GET /coding/engines': readonly Engine[]
  'GET /coding/models': Items<string>
  'GET /coding/terminal-shells': Items<Texts<'id' | 'label'>>
  'GET /coding/computers': Items<Computer>
  'PATCH /coding/computers/{id}': Computer
  'POST /coding/runtime/registration-token': {
    readonly registration_token: string
    /**
     * A span and not a point in time, so the holder has to count from when the answer came: 600
     * received at 12:00 runs out at 12:10.
     */
    readonly expires_in_seconds: number
  }
  'GET /coding/git/identity': Texts<'name' | 'email'>
  'PUT /coding/git/identity': Texts<'name' | 'email'>
  'GET /coding/workspace/inspect': Inspection
  'POST /coding/workspace/initialize-git': WorkspaceModes
  'GET /coding/workspace-modes': WorkspaceModes
  'GET /coding/workspace-cleanup': CleanUpState
  'POST /coding/workspace-cleanup/retry': CleanUpState
  'GET /coding/workspace-usage': WorkspaceUsage

  'GET /coding/projects': Items<Project>
  'POST /coding/projects': Project
  'GET /coding/projects/{id}': Project
  'PATCH /coding/projects/{id}': Project
  'POST /coding/project-resources/inspect': Resource
  'GET /coding/projects/{id}/folders': Items<FolderCheck>
  'GET /coding/projects/{id}/resources': Items<{
    /**
     * Kept under a key of its own because a resource is an open record. Merged with the
     * availability, a key that the page had written, such as status or detail, could collide with
     * one of the server's.
     */
    readonly resource: Resource
    /**
     * Carries a resource_id as well, and the types don't check that it agrees with the id of the
     * resource beside it.
     */
    readonly availability: Availability
  }>
  'GET /coding/projects/{id}/computers': Items<Computer>
  'GET /coding/projects/{id}/repository-status': Items<RepositoryStatus>
  'GET /coding/projects/{id}/repositories/{resource}/branches': Items<string>
  'GET /coding/projects/{id}/repositories/{resource}/diff': Changes
  'GET /coding/projects/{id}/integrations': Items<Integration>
  'GET /coding/projects/{id}/playbook': PlaybookStatus
  'POST /coding/projects/{id}/playbook': PlaybookStatus
  'POST /coding/projects/{id}/playbook/refresh': PlaybookStatus
  'POST /coding/projects/{id}/playbook/apply': PlaybookStatus
  'POST /coding/projects/{id}/playbook/items': PlaybookStatus
  'GET /coding/github/repositories': Items<GitHubRepository> & { readonly next_page: number | null }
  'POST /coding/source-context': SourceContext
  'POST /coding/projects/{id}/source-context': SourceContext
  'POST /coding/work-items/search': FoundWork
  'POST /coding/projects/{id}/work-items/search': FoundWork

  'GET /coding/skills/library': SkillLibraryPage
  'GET /coding/skills/library/content': LibraryDocument
  'POST /coding/skills/sources': SkillSource
  'POST /coding/skills/sources/{id}/refresh': SkillSource
  'POST /coding/skills/sources/{id}/apply': SkillSource
  'PUT /coding/skills/sources/{id}/projects': SkillLibraryPage
  'PUT /coding/projects/{id}/skills/{source}': SkillLibraryPage
  'GET /coding/skills/personal/{id}': PersonalSkill
  'PUT /coding/skills/personal/{id}': PersonalSkill
  'POST /coding/skills/personal': PersonalSkill
  'POST /coding/skills/personal/import': PersonalSkill

  'GET /coding/sessions': Items<TaskAnswer>
  'POST /coding/sessions': TaskAnswer
  'GET /coding/sessions/{id}': TaskAnswer
  'PATCH /coding/sessions/{id}': TaskAnswer
  'POST /coding/sessions/{id}/rename': TaskAnswer
  'POST /coding/sessions/{id}/pin': TaskAnswer
  'POST /coding/sessions/{id}/unpin': TaskAnswer
  'POST /coding/sessions/{id}/archive': TaskAnswer
  'POST /coding/sessions/{id}/unarchive': TaskAnswer
  'POST /coding/sessions/{id}/fork': TaskAnswer
  'POST /coding/sessions/{id}/recover': TaskAnswer
  'POST /coding/sessions/{id}/turns': TaskAnswer
  'POST /coding/sessions/{id}/mode-turns': TaskAnswer
  'POST /coding/sessions/{id}/steer': TaskAnswer
  'POST /coding/sessions/{id}/cancel': TaskAnswer
  'POST /coding/sessions/{id}/queue': TaskAnswer
  'POST /coding/sessions/{id}/queue/run': TaskAnswer
  'DELETE /coding/sessions/{id}/queue/{instruction}': TaskAnswer
  'POST /coding/sessions/{id}/queue/{instruction}/steer': TaskAnswer
  'POST /coding/sessions/{id}/approvals/{approval}': TaskAnswer
  'POST /coding/sessions/{id}/questions/{question}': TaskAnswer
  'PUT /coding/sessions/{id}/delivery-policy': TaskAnswer
  'GET /coding/sessions/{id}/recovery-options': { readonly options: readonly RecoveryOption[] }
  'GET /coding/sessions/{id}/platform': Platform
  'POST /coding/sessions/{id}/windows-sandbox/setup': Platform
  'GET /coding/sessions/{id}/extensions': Extensions
  'GET /coding/sessions/{id}/workspace/resources': Items<Texts<'id' | 'name'>>
  'GET /coding/sessions/{id}/workspace/entries': Items<FolderEntry>
  'GET /coding/sessions/{id}/workspace/file': FileWindow
  'GET /coding/sessions/{id}/workspace/search': Items<SearchHit>
  'GET /coding/sessions/{id}/workspace/files': Items<Mention>
  'GET /coding/sessions/{id}/events': Items<CodingEvent> & { readonly next_seq: number }
  'GET /coding/sessions/{id}/terminals': Items<TerminalAnswer>
  'POST /coding/sessions/{id}/terminals': TerminalAnswer
  'PATCH /coding/sessions/{id}/terminals/{terminal}': TerminalAnswer
  'GET /coding/sessions/{id}/terminals/{terminal}': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/start': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/input': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/resize': TerminalSnapshot
  'POST /coding/sessions/{id}/terminals/{terminal}/stop': TerminalSnapshot
  'GET /coding/sessions/{id}/git': Inspection
  'POST /coding/sessions/{id}/branch': Inspection
  'POST /coding/sessions/{id}/commit': Inspection
  'GET /coding/sessions/{id}/diff': Changes
  'POST /coding/sessions/{id}/review/file': Changes
  'POST /coding/sessions/{id}/validate': Items<CheckResult>
  'GET /coding/sessions/{id}/project-actions': Items<ProjectAction> & Preview
  'POST /coding/sessions/{id}/project-actions/run': Preview & Texts<'terminal_id' | 'label'>
  'POST /coding/sessions/{id}/project-commands/refresh': {
    /**
     * Only counts come back. A page that wants the actions themselves has to ask the
     * project-actions route.
     */
    readonly validate_count: number
    readonly run_count: number
  }
  'GET /coding/sessions/{id}/delivery': DeliveryPlan
  'POST /coding/sessions/{id}/delivery-automation/claim': FixClaim
  'POST /coding/sessions/{id}/pull-request-action': PullRequestStatus
  'POST /coding/sessions/{id}/draft-pull-requests': Items<Delivery>
  'POST /coding/sessions/{id}/publish': Delivery
  'POST /coding/sessions/{id}/source-action': Delivery
}

/** How each provider did, by its type. */
interface ProviderTests {
  /**
   * The types don't promise that a provider found in one of these three records is in the other
   * two, so each lookup has to allow for a missing key.
   */
  readonly providerStatus: JsonRecord
  readonly providerStatusDetails: JsonRecord
  readonly providerStatusReasons: JsonRecord
}

/**
 * Shared by the diff of a project's repository, the diff of a task and the answer to acting on one
 * file, so a change here reaches all three routes.
 */
interface Changes {
  /**
   * A path alone doesn't identify an entry in a task with several folders: README.md changed in
   * two of them gives two entries, told apart by folder_id.
   */
  readonly files: readonly ChangedFile[]
}

/**
 * Reading the state and asking for a retry answer alike. The retry may answer while running is
 * still true, and the outcome is then learned by reading again.
 */
interface CleanUpState {
  readonly failed: number
  readonly running: boolean
}

/**
 * Inherits items, so the flag stands beside the list, as in { items: [...], incomplete: true }.
 * Unlike the GitHub repositories answer it has no next_page, so a caller learns that results are
 * missing but gets no number to fetch them with.
 */
interface FoundWork extends Items<WorkItem> {
  /** There is more than was asked for. */
  readonly incomplete: boolean
}

/** Where an agent is shut in on Windows. */
interface Platform {
  /**
   * Any string fits here, while a Computer names its platform from a fixed set of three, so a
   * misspelt comparison on this field still compiles.
   */
  readonly platform: string
  /**
   * With a single literal allowed, another state has to be added here before a handler can answer
   * with it or the page can compare against it.
   */
  readonly windows_sandbox: 'unavailable'
  /**
   * Reading the platform and starting the setup share this type, so the page has to take a missing
   * value as possible after either.
   */
  readonly setup_started?: boolean
}

/**
 * The list is wrapped in an object so that a route can add fields beside it, as the events route
 * does with next_seq. Not every list comes this way: the engines and settings routes answer with a
 * bare array, where reading items would not compile.
 */
interface Items<Item> {
  /**
   * Both the property and the array are readonly, so sorting or pushing in place does not compile
   * and a caller has to copy the list first.
   */
  readonly items: readonly Item[]
}

/** What stands in braces in a route. */
export type NamesIn<Path extends string> = Path extends `${string}{${infer Name}}${infer Rest}`
  ? Name | NamesIn<Rest>
  : never

/** Of a route that is not listed, nothing is known. */
export type AnswerOf<Pattern extends string> = Pattern extends keyof ServerAnswers
  ? ServerAnswers[Pattern]
  : unknown
