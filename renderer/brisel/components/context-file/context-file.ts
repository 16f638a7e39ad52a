/** What the agent works from, one by one: a project's files, uploads, and what it remembers. */
import { sharedTranslator } from '../../../lib/i18n'
import { attachmentRawUrl, type StoredAttachment } from '../../api/attachments'
import { deleteMemory, readMemory, saveMemory } from '../../api/memory'
import {
  VEKKO_PROJECT_INSTRUCTIONS_PATH,
  deleteProjectFile,
  mountProjectFilePreview,
  projectFileDownloadUrl,
  readProjectFile,
  writeProjectFile,
  type FileRecord,
} from '../../api/projects'
import { memoryCategoryTitle, type MemoryFile } from '../../lib/memory-files'
import type { ProjectRecord } from '../../lib/projects'
import { hasCapability } from '../../lib/shared-items'

type SharedItem = Parameters<typeof hasCapability>[0]

export interface ContextFile {
  readonly title: string
  readonly subtitle?: string
  /** Above the content. */
  readonly note?: string
  /** Its ending says how it is shown. What has none is a text of the agent's own. */
  readonly name: string
  /** Of its bytes. */
  readonly url?: string
  /** Where it lies on this machine. */
  readonly localPath?: string
  /** Without it, the text is read from the bytes. */
  readonly readText?: () => Promise<string>
  /** Serves a page with its neighbours, and answers its address. */
  readonly mountPage?: () => Promise<string>
  /** Without it, nobody can change the text. */
  readonly save?: (text: string) => Promise<unknown>
  readonly remove?: () => Promise<unknown>
  /** Whether this person may do what others can. */
  readonly canEdit: boolean
  readonly canDelete: boolean
  readonly resource?: SharedItem
  readonly placeholder: string
  readonly emptyText: string
  readonly goneText: string
}

export const isInstructions = ({ path }: Pick<FileRecord, 'path'>): boolean =>
  path === VEKKO_PROJECT_INSTRUCTIONS_PATH

/** @param isWeb there members share the instructions, and may delete them */
export const canDeleteFile = (project: ProjectRecord, file: FileRecord, isWeb: boolean): boolean =>
  !isInstructions(file) ||
  (isWeb &&
    !file.synthetic &&
    hasCapability(file, 'canDelete') &&
    hasCapability(project, 'canEditInstructions'))

const joined = (folder: string, path: string): string =>
  `${folder.replace(/[\\/]+$/, '')}/${path.replace(/^[\\/]+/, '')}`

export function projectFile(
  project: ProjectRecord,
  file: FileRecord,
  canDelete: boolean,
): ContextFile {
  const t = sharedTranslator('projects')
  const { path } = file
  const key = project.name ?? ''
  const isOfInstructions = isInstructions(file)
  const canEdit =
    !isOfInstructions ||
    (hasCapability(file, 'canEdit') && hasCapability(project, 'canEditInstructions'))
  return {
    title: isOfInstructions ? 'vekko.md' : path,
    subtitle: isOfInstructions ? t('contextFileModal.projectInstructions') : undefined,
    name: path,
    url: projectFileDownloadUrl(key, path),
    localPath: project.path && joined(project.path, path),
    readText: async () => (await readProjectFile(key, path)).content,
    mountPage: async () => (await mountProjectFilePreview(key, path)).url,
    save: (text) => writeProjectFile(key, path, text),
    remove: canDelete ? () => deleteProjectFile(key, path) : undefined,
    canEdit,
    canDelete,
    resource: isOfInstructions ? file : undefined,
    placeholder: isOfInstructions
      ? t('contextFileModal.instructionsPlaceholder')
      : t('contextFileModal.fileContentsPlaceholder'),
    emptyText:
      isOfInstructions && canEdit
        ? t('contextFileModal.noInstructionsYet')
        : t('contextFileModal.emptyFile'),
    goneText: t('contextFileModal.noLongerInProject', { path }),
  }
}

/** A file that can only be looked at. */
export function readOnlyFile(title: string, url: string, note?: string): ContextFile {
  const t = sharedTranslator('projects')
  return {
    title,
    note,
    name: title,
    url,
    canEdit: false,
    canDelete: false,
    placeholder: '',
    emptyText: t('contextFileModal.emptyFile'),
    goneText: t('contextFileModal.noLongerAttached', {
      name: title || t('contextFileModal.thisFileCapitalized'),
    }),
  }
}

export const uploadedFile = (
  projectName: string,
  taskId: string,
  { id, name }: StoredAttachment,
): ContextFile => readOnlyFile(name ?? '', attachmentRawUrl(projectName, taskId, id) ?? '')

export function memoryFile(entry: MemoryFile, projectName: string): ContextFile {
  const t = sharedTranslator('shell')
  const place: Readonly<Record<string, string>> = {
    Project: projectName && t('rail.context.projectMemorySubtitle', { name: projectName }),
    Global: t('rail.context.globalScope'),
  }
  return {
    title: memoryCategoryTitle(entry.category),
    subtitle: place[entry.scope] || entry.scope,
    name: '',
    readText: () => readMemory(entry),
    save: (content) => saveMemory({ ...entry, content }),
    remove: () => deleteMemory(entry),
    canEdit: hasCapability(entry, 'canEdit'),
    canDelete: hasCapability(entry, 'canDelete'),
    resource: entry,
    placeholder: t('rail.context.memoryPlaceholder'),
    emptyText: t('rail.context.emptyMemory'),
    goneText: '',
  }
}
