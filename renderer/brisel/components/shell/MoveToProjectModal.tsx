import { useState, type KeyboardEvent, type ReactNode } from 'react'
import { useTexts } from '../../../lib/i18n'
import {
  Button,
  Checkbox,
  Icon,
  Input,
  Modal,
  ModalBody,
  ModalFooter,
  ModalHeader,
} from '../../../ui'
import {
  projectDisplayName,
  projectMatchesQuery,
  projectNameMatches,
} from '../../lib/project-names'
import type { TaskRecord } from '../../lib/turn/types'
import './move-dialog.css'
import { moveTaskToProjectAndRefresh, type MoveOptions } from '../../state/actions/move-task'
import type { DialogProps } from '../../state/dialogs'
import { projects as allProjects } from '../../state/store/projects'
import { useStore } from '../../../lib/store'

interface MoveToProjectModalProps extends DialogProps {
  readonly task: TaskRecord
}

export function MoveToProjectModal({ open, task, onClose }: MoveToProjectModalProps) {
  const t = useTexts('projects')
  const [isMoving, setIsMoving] = useState(false)
  const close = () => onClose()
  const move = async (name: string, options: MoveOptions) => {
    setIsMoving(true)
    await moveTaskToProjectAndRefresh(task, name, options)
    close()
  }
  return (
    <Modal open={open} onClose={close} size="sm" dismissible={!isMoving}>
      <ModalHeader
        title={t('moveToProjectModal.title')}
        subtitle={
          task.title
            ? t('moveToProjectModal.subtitleNamed', { title: task.title })
            : t('moveToProjectModal.subtitle')
        }
        onClose={close}
      />
      <MoveForm task={task} isMoving={isMoving} onClose={close} onConfirm={move} />
    </Modal>
  )
}

interface MoveFormProps {
  readonly task: TaskRecord
  readonly isMoving: boolean
  readonly onClose: () => void
  readonly onConfirm: (projectName: string, options: MoveOptions) => Promise<void>
}

function MoveForm({ task, isMoving, onClose, onConfirm }: MoveFormProps) {
  const t = useTexts('projects')
  const projects = useStore(allProjects)
  const [typed, setTyped] = useState('')
  const [selected, setSelected] = useState<string | null>(null)
  const [moveEverything, setMoveEverything] = useState(true)
  const query = typed.trim()
  const current = task.projectName ?? ''
  const candidates = projects.filter(
    (project) => project.name !== current && projectMatchesQuery(project, query),
  )
  const canCreate =
    query !== '' &&
    !projects.some((project) => projectNameMatches(project, query)) &&
    !projectNameMatches({ name: current }, query)
  const target = selected ?? (canCreate ? query : null)
  const move = () => {
    if (target && !isMoving) void onConfirm(target, { isNew: selected === null, moveEverything })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    move()
  }
  const targetName = projectDisplayName({ name: target ?? '' })

  return (
    <>
      <ModalBody>
        <Input
          value={typed}
          onChange={(text) => {
            setTyped(text)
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
      </ModalBody>
      <ModalFooter
        cancel={
          <Button variant="subtle" disabled={isMoving} onClick={onClose}>
            {t('moveToProjectModal.cancel')}
          </Button>
        }
      >
        <Button variant="primary" disabled={!target || isMoving} onClick={move}>
          {isMoving
            ? t('moveToProjectModal.moving')
            : target
              ? t('moveToProjectModal.moveTo', { name: targetName })
              : t('moveToProjectModal.move')}
        </Button>
      </ModalFooter>
    </>
  )
}

interface OptionProps {
  readonly isSelected: boolean
  readonly onSelect: () => void
  readonly children: ReactNode
}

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
