/** Small facts that several lines of the timeline show. */
import { shortenPath } from '../../../lib/code-tasks/list'
import { visibleText } from '../../../lib/hidden-characters'
import './facts.css'

interface LineCountsProps {
  readonly additions: number
  readonly deletions: number
}

export const LineCounts = ({ additions, deletions }: LineCountsProps) =>
  additions + deletions > 0 && (
    <span className="line-counts">
      <span className="line-counts-added">+{additions}</span> −{deletions}
    </span>
  )

interface FilePathProps {
  readonly path: string
  /** Shows only its end, and all of it as a tooltip. */
  readonly isShort?: boolean
}

/** A path whose folders give way where it is narrow. The name never does, and its slash stays with it. */
export function FilePath({ path, isShort = false }: FilePathProps) {
  const shown = visibleText(isShort ? shortenPath(path) : path)
  const [name = ''] = /[^/\\]*[/\\]*$/.exec(shown) ?? []
  const folder = shown.slice(0, shown.length - name.length)
  return (
    <span className="file-path" title={visibleText(path)}>
      <span className="file-path-folder cut">{folder.slice(0, -1)}</span>
      <span className="file-path-folder">{folder.slice(-1)}</span>
      <span className="file-path-name">{name}</span>
    </span>
  )
}
