import { useState } from 'react'
import { useTexts, type PlainTextKey } from '../../../lib/i18n'
import { fetchMemory } from '../../api/memory'
import {
  findMemoryFile,
  memoryCategoryTitle,
  type MemoryFile,
  type MemorySection,
} from '../../lib/memory-files'
import { projectDisplayName } from '../../lib/project-names'
import type { ProjectRecord } from '../../lib/projects'
import { memoryFile } from '../context-file/context-file'
import { openContextFile } from '../context-file/open'
import { RailHeading } from './RailCard'
import { RailRow, RailShowMore } from './RailRow'
import { useLoad } from '../common/use-load'
import './rail.css'

const SHOWN = 4

const MEMORY_DESCRIPTIONS: Readonly<Record<string, PlainTextKey<'shell'>>> = {
  lessons: 'rail.context.memoryDescriptions.lessons',
  rules: 'rail.context.memoryDescriptions.rules',
  profile: 'rail.context.memoryDescriptions.profile',
}

/** What the agent remembers of the project, then of everything. */
const sectionsOf = (sections: readonly MemorySection[]): readonly MemorySection[] =>
  sections
    .filter(({ scope }) => scope !== 'Deployment')
    .map((section) => ({
      ...section,
      files: section.files.filter(({ content }) => content.trim() !== ''),
    }))
    .filter(({ files }) => files.length > 0)
    .toSorted((one, other) => Number(other.scope === 'Project') - Number(one.scope === 'Project'))

interface MemoryListsProps {
  readonly project: ProjectRecord | null
  readonly refreshKey: string
}

export function MemoryLists({ project, refreshKey }: MemoryListsProps) {
  const t = useTexts('shell')
  const [isExpanded, setIsExpanded] = useState(false)
  const load = () => fetchMemory(project, { forceFresh: true })
  const { value, reload } = useLoad(project?.id ?? '', refreshKey, load)
  const sections = sectionsOf(value?.sections ?? [])
  const open = async (file: MemoryFile) => {
    // The agent may have written on since.
    const fresh = await load().catch(() => null)
    const shown = findMemoryFile(fresh?.sections ?? [], file.path) ?? file
    await openContextFile(memoryFile(shown, projectDisplayName(project)), () => void reload())
  }
  if (value && sections.length === 0 && !project) {
    return <p className="rail-note">{t('rail.context.emptyMemories')}</p>
  }
  return sections.map(({ scope, projectId, files }) => (
    <div className="rail-list" key={`${scope} ${projectId}`}>
      <RailHeading
        title={t(scope === 'Project' ? 'rail.context.projectMemory' : 'rail.context.globalMemory')}
      />
      {(isExpanded ? files : files.slice(0, SHOWN)).map((file) => {
        const about = MEMORY_DESCRIPTIONS[file.category]
        return (
          <RailRow
            key={file.path}
            icon="code"
            title={memoryCategoryTitle(file.category)}
            tooltip={about && t(about)}
            onOpen={() => void open(file)}
          />
        )
      })}
      <RailShowMore
        hiddenCount={files.length - SHOWN}
        expanded={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
      />
    </div>
  ))
}
