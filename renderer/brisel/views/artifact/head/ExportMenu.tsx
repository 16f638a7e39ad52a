/*
 * Offers the formats an artifact can be exported to and runs one export per choice. The list comes
 * from the session's capabilities or, failing those, from the artifact's own record. While an
 * export runs the button is busy, and its outcome then appears as a passing notice beside it.
 */
import { useState } from 'react'
import { textsOf } from '../../../../../shared/json'
import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { useBriefly } from '../../../../lib/use-briefly'
import { Button, Icon, Menu, Spinner } from '../../../../ui'
import { isHtmlArtifact, type ArtifactRecord } from '../../../lib/artifacts/artifact-kinds'
import {
  EXPORT_FORMATS,
  exportArtifact,
  isExportFormat,
  type ExportFormat,
  type ExportNotice,
} from '../../../state/artifacts/export'
import { useCapabilities, useSession } from '../session'
import './head.css'

const NOTICE_MS = 6000

/** Saves the artifact in another form. */
export function ExportMenu({ artifact }: { readonly artifact: ArtifactRecord }) {
  const t = useTexts('artifacts')
  // An empty list from the session counts as an answer and hides the button; only a missing one
  // falls back to the artifact. Formats unknown to EXPORT_FORMATS would have no label, so they are
  // dropped.
  const formats = (
    useCapabilities().exportFormats ?? textsOf(artifact.capabilities?.['exportFormats'])
  ).filter(isExportFormat)
  const { status } = useStore(useSession().workspace.state)
  // Each page has some: the button keeps its place until the server has told them.
  const isComing = status === 'loading' && isHtmlArtifact(artifact)
  const [isBusy, setIsBusy] = useState(false)
  const [notice, show] = useBriefly<ExportNotice | null>(null)
  // Stays below the hooks, which have to run in the same order on each render.
  if (formats.length === 0 && !isComing) return null
  const start = async (format: ExportFormat) => {
    setIsBusy(true)
    // Takes away the notice of the last export, which would otherwise stand beside the running
    // one.
    show(null)
    show(await exportArtifact(artifact, format), NOTICE_MS)
    setIsBusy(false)
  }
  return (
    <span className="viewer-export">
      <Menu
        ariaLabel={t('export.formatsAriaLabel')}
        width={140}
        items={formats.map((format) => ({
          label: EXPORT_FORMATS[format],
          onClick: () => void start(format),
        }))}
        trigger={
          <Button variant="subtle" size="sm" busy={isBusy}>
            {isBusy && <Spinner />}
            {t(isBusy ? 'export.exporting' : 'export.export')}
            {!isBusy && <Icon of="chevDown" size={12} />}
          </Button>
        }
      />
      {notice && (
        <output className="viewer-export-notice popup" data-tone={notice.tone}>
          {notice.text}
        </output>
      )}
    </span>
  )
}
