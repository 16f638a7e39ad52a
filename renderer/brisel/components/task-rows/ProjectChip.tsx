import { Icon } from '../../../ui'
import { ItemActions } from '../collection/items'
import './task-rows.css'

interface ProjectChipProps {
  readonly name: string
  /** Says where a press leads. */
  readonly tooltip?: string
  readonly onOpen?: () => void
}

/** The project of an item, and the way there if it has one. */
export function ProjectChip({ name, tooltip = name, onOpen }: ProjectChipProps) {
  const content = (
    <>
      <Icon of="folder" size={12} />
      <span className="cut">{name}</span>
    </>
  )
  if (!onOpen) {
    return (
      <span className="project-chip" title={tooltip}>
        {content}
      </span>
    )
  }
  return (
    <ItemActions>
      <button type="button" className="project-chip" title={tooltip} onClick={onOpen}>
        {content}
      </button>
    </ItemActions>
  )
}
