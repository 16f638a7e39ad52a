/*
 * Draws the navigation beside the entries: one block for each section, with its label, its number
 * of files and a button for each file. A click hands the file to showMemory, which may first ask
 * about an unfinished draft, so the marked row changes only when the shown path does.
 */
import { useTexts } from '../../../lib/i18n'
import { useStore } from '../../../lib/store'
import { Icon } from '../../../ui'
import { memoryCategoryTitle, type MemorySection } from '../../lib/memory-files'
import { selectedProject } from '../../state/store/projects'
import { showMemory } from './memories'
import { useScopeLabel } from './use-scope-label'
import './memories.css'

interface MemoryFileListProps {
  readonly sections: readonly MemorySection[]
  readonly shownPath: string | null
}

/** All entries, by whom and what they are for. */
export function MemoryFileList({ sections, shownPath }: MemoryFileListProps) {
  return (
    <nav className="memory-list">
      {sections.map((section) => (
        <Section
          key={`${section.scope} ${section.projectId}`}
          section={section}
          shownPath={shownPath}
        />
      ))}
    </nav>
  )
}

interface SectionProps {
  readonly section: MemorySection
  readonly shownPath: string | null
}

/**
 * An empty section still has its heading, with 0 and a dash. Rows that are not shown pass
 * undefined, since React would write out aria-current="false".
 */
function Section({ section, shownPath }: SectionProps) {
  const t = useTexts('library')
  const label = useScopeLabel(section)
  const { projectName, files } = section
  // The null test keeps a section without a project from matching a selected project whose name is
  // null.
  const isActive = useStore(selectedProject)?.name === projectName && projectName !== null
  return (
    <section>
      <h2>
        <span className="cut" title={label}>
          {label}
        </span>
        {isActive && <b>{t('memory.active')}</b>}
        <span>· {files.length}</span>
      </h2>
      {files.map((file) => (
        <button
          key={file.path}
          type="button"
          className="memory-row"
          aria-current={file.path === shownPath || undefined}
          onClick={() => void showMemory(file)}
        >
          <Icon of="doc" />
          <span className="cut">{memoryCategoryTitle(file.category)}</span>
        </button>
      ))}
      {files.length === 0 && <p>—</p>}
    </section>
  )
}
