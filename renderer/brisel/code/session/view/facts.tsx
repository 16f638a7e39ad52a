/** Small facts that several lines of the timeline show. */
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

/** A path whose folders give way where it is narrow. The name never does. */
export function FilePath({ path }: { readonly path: string }) {
  const end = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  return (
    <span className="file-path" title={path}>
      <span className="file-path-folder cut">{path.slice(0, Math.max(0, end))}</span>
      <span className="file-path-folder">{path.charAt(end)}</span>
      <span className="file-path-name">{path.slice(end + 1)}</span>
    </span>
  )
}
