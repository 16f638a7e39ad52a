/*
 * Picks an icon for an artifact from its type and file ending. Where no mark fits, it draws a
 * blank file with the ending written on it.
 */
import { File, FileSpreadsheet, FileType } from 'lucide-react'
import { Icon, type IconProps } from '../../../ui'
import { isDocArtifact } from '../../lib/artifacts/artifact-files'
import type { ArtifactRecord } from '../../lib/artifacts/artifact-kinds'
import './artifact-file-icon.css'

/**
 * A longer ending is cut: "ipynb" becomes "ipyn".
 */
const MOST_LETTERS = 4

/**
 * The given ext wins, without its leading dot; otherwise the path decides, so "a/Plan.CSV" gives
 * "csv". With neither it is empty.
 */
const endingOf = ({ ext = '', path = '' }: ArtifactRecord): string =>
  (ext.replace(/^\./, '') || (/\.([a-z\d]+)$/i.exec(path)?.[1] ?? '')).toLowerCase()

function markOf(artifact: ArtifactRecord): IconProps['of'] | null {
  if (isDocArtifact(artifact)) return 'doc'
  const ending = endingOf(artifact)
  // The order counts: a type that merely contains "app" gets the globe even if the ending is
  // "csv".
  if (/app|html|site/i.test(artifact.type ?? '') || /^html?$/.test(ending)) return 'globe'
  if (/^[ct]sv$/.test(ending)) return FileSpreadsheet
  if (/^(docx?|rtf)$/.test(ending)) return 'doc'
  return /^(txt|md|markdown|log)$/.test(ending) ? FileType : null
}

interface ArtifactFileIconProps {
  readonly artifact: ArtifactRecord
  readonly size?: number
}

/** Tells one kind of file from another. Those without a mark of their own carry their ending. */
export function ArtifactFileIcon({ artifact, size = 16 }: ArtifactFileIconProps) {
  const mark = markOf(artifact)
  if (mark) return <Icon of={mark} size={size} />
  return (
    <span className="artifact-file-icon" aria-hidden="true">
      <Icon of={File} size={size} />
      <span>{endingOf(artifact).slice(0, MOST_LETTERS)}</span>
    </span>
  )
}
