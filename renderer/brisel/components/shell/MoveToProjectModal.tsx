/*
 * Lets a person move a task to another project, either picked from a list or created from the
 * typed name. One text field serves as the filter and as the name of the new project. The pick and
 * the typed text come together in one target, on which the submit label, the submit button and the
 * Enter key depend. The dialog closes once the move has finished.
 */
import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import { Checkbox, Icon, Input } from '../../../ui'
import {
  projectDisplayName,
  projectMatchesQuery,
  projectNameMatches,
} from '../../lib/project-names'
import { isRunnableProject } from '../../lib/projects'
import type { TaskRecord } from '../../lib/turn/types'
import { FormDialog } from '../common/FormDialog'
import './move-dialog.css'
import { moveTaskToProjectAndRefresh } from '../../state/actions/move-task'
import type { DialogProps } from '../../state/dialogs'
import { projects as allProjects } from '../../state/store/projects'
import { useStore } from '../../../lib/store'

interface MoveToProjectModalProps extends DialogProps {
  readonly task: TaskRecord
}

export function MoveToProjectModal({ open, task, onClose }: MoveToProjectModalProps) {
  const t = useTexts('projects')
  const [isMoving, setIsMoving] = useState(false)
  // Colleagues' own can only be read.
  const projects = useStore(allProjects).filter(isRunnableProject)
  const [typed, setTyped] = useState('')
  // Name of the picked project. Null means that the typed text counts, provided it may become a
  // new project.
  const [selected, setSelected] = useState<string | null>(null)
  const [moveEverything, setMoveEverything] = useState(true)
  // Spaces at the ends do not count, so a field with nothing but spaces offers no new project.
  const query = typed.trim()
  const current = task.projectName ?? ''
  // The project the task is already in is not offered as a place to move to.
  const candidates = projects.filter(
    (project) => project.name !== current && projectMatchesQuery(project, query),
  )
  // A new project needs a name that none of the listed projects bears. The current name is checked
  // on its own, as the task's project may be one that the filter above took out.
  const canCreate =
    query !== '' &&
    !projects.some((project) => projectNameMatches(project, query)) &&
    !projectNameMatches({ name: current }, query)
  // A pick goes before the typed text. With "Al" typed and "Alpha" picked the target is "Alpha";
  // with no pick it is "Al" if that may be created, otherwise null.
  const target = selected ?? (canCreate ? query : null)
  const move = async () => {
    // Enter calls this without going through the submit button, so a missing target and a move
    // under way are turned away here as well.
    if (!target || isMoving) return
    setIsMoving(true)
    // Without a pick the target can only be the typed name, hence a project still to be made.
    await moveTaskToProjectAndRefresh(task, target, { isNew: selected === null, moveEverything })
    onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    void move()
  }
  const submitLabel = () => {
    if (isMoving) return t('moveToProjectModal.moving')
    if (!target) return t('moveToProjectModal.move')
    return t('moveToProjectModal.moveTo', { name: projectDisplayName({ name: target }) })
  }

  return (
    <FormDialog
      open={open}
      size="sm"
      title={t('moveToProjectModal.title')}
      subtitle={
        task.title
          ? t('moveToProjectModal.subtitleNamed', { title: task.title })
          : t('moveToProjectModal.subtitle')
      }
      isBusy={isMoving}
      cancelLabel={t('moveToProjectModal.cancel')}
      onClose={() => onClose()}
      submitLabel={submitLabel()}
      canSubmit={target !== null}
      onSubmit={move}
    >
      <div>
        <Input
          value={typed}
          onChange={(text) => {
            setTyped(text)
            // Typing drops the pick, so the target never stays on a row that the new text may have
            // filtered out.
            setSelected(null)
          }}
          onKeyDown={onKeyDown}
          placeholder={t('moveToProjectModal.searchPlaceholder')}
          aria-label={t('moveToProjectModal.searchPlaceholder')}
        />
        <div className="move-list">
          {candidates.map((project) => (
            <Option
              key={project.id ?? project.name}
              isSelected={project.name === selected}
              onSelect={() => setSelected(project.name ?? null)}
            >
              <span className="option-text">{projectDisplayName(project)}</span>
              {project.name === selected && <Icon of="check" size={14} />}
            </Option>
          ))}
          {canCreate && (
            <Option isSelected={selected === null} onSelect={() => setSelected(null)}>
              <Icon of="plus" size={14} />
              <span className="option-text">
                {t('moveToProjectModal.createNew', { name: query })}
              </span>
            </Option>
          )}
          {candidates.length === 0 && !canCreate && (
            <p className="move-none">
              {current
                ? t('moveToProjectModal.alreadyIn', { name: projectDisplayName({ name: current }) })
                : t('moveToProjectModal.noOtherProjects')}
            </p>
          )}
        </div>
        <label className="move-everything">
          <Checkbox
            checked={moveEverything}
            onCheckedChange={setMoveEverything}
            aria-label={t('moveToProjectModal.moveEverythingAriaLabel')}
          />
          {t('moveToProjectModal.moveEverything')}
        </label>
      </div>
    </FormDialog>
  )
}

interface OptionProps {
  readonly isSelected: boolean
  readonly onSelect: () => void
  readonly children: ReactNode
}

/**
 * The highlight attribute is left off when not selected, because React would write false into a
 * data attribute as the text "false".
 */
const Option = ({ isSelected, onSelect, children }: OptionProps) => (
  <button
    type="button"
    className="option"
    aria-pressed={isSelected}
    data-highlighted={isSelected || undefined}
    onClick={onSelect}
  >
    {children}
  </button>
)
