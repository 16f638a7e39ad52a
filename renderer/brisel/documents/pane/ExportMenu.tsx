/*
 * Offers a document for download in several formats, or as Markdown on the clipboard. Both ways
 * first wait for saved, so that what was typed last is included, and both report through notices,
 * with an info or a warning. docExportFormats narrows the fixed list of formats to those that were
 * offered.
 */
import { useState } from 'react'
import { useTexts } from '../../../lib/i18n'
import { messageOf } from '../../../lib/message-of'
import { Button, Icon, Menu, Spinner } from '../../../ui'
import { copyTextOnceMade } from '../../components/common/copy-once-made'
import { downloadDocExport, fetchDocMarkdown } from '../api/files-api'
import type { DocNotices } from './notices'
import '../document-pane.css'

/**
 * The order here is the order of the result: docExportFormats filters this list, not the offered
 * one, so md, pdf, odt comes out as pdf, md.
 */
const EXPORT_FORMATS = ['docx', 'pdf', 'md', 'html'] as const
type ExportFormat = (typeof EXPORT_FORMATS)[number]

/** Those that the server can write. One that does not say can write all. */
export const docExportFormats = (offered: unknown): readonly ExportFormat[] =>
  Array.isArray(offered)
    ? EXPORT_FORMATS.filter((format) => offered.includes(format))
    : EXPORT_FORMATS

interface ExportMenuProps {
  readonly projectId: string | null
  readonly documentId: string
  readonly formats: readonly ExportFormat[]
  /** Settles when everything that was typed would be in the file. */
  readonly saved: () => Promise<void>
  readonly notices: DocNotices
}

/** Saves the document in another form, or copies it. */
export function ExportMenu({ projectId, documentId, formats, saved, notices }: ExportMenuProps) {
  const t = useTexts('docs')
  const artifacts = useTexts('artifacts')
  const [isBusy, setIsBusy] = useState(false)
  const save = async (format: ExportFormat) => {
    setIsBusy(true)
    try {
      // If this rejects, nothing is downloaded and the catch shows a warning.
      await saved()
      const name = await downloadDocExport(projectId, documentId, format)
      notices.show({ tone: 'info', text: t('export.exporting', { name }) })
    } catch (error) {
      notices.warn(messageOf(error, t('export.failed')))
    }
    // Reached after a failure too, since the catch swallows it; otherwise the button would stay
    // disabled.
    setIsBusy(false)
  }
  const copy = async () => {
    try {
      // The promise is handed over while still pending, so the copy begins within the click;
      // browsers can refuse a clipboard write that starts long after one.
      const markdown = saved().then(() => fetchDocMarkdown(projectId, documentId))
      if (!(await copyTextOnceMade(markdown))) throw new Error(t('export.copyDocFailed'))
      notices.show({ tone: 'info', text: t('export.copied') })
    } catch (error) {
      notices.warn(messageOf(error, t('export.copyFailed')))
    }
  }
  return (
    <Menu
      ariaLabel={t('export.label')}
      width={180}
      items={[
        ...formats.map((format) => ({
          id: format,
          label: t(`export.format.${format}`),
          onClick: () => void save(format),
        })),
        { divider: true },
        { id: 'copy', label: t('export.copyMarkdown'), onClick: () => void copy() },
      ]}
      trigger={
        <Button className="doc-export" variant="subtle" size="sm" disabled={isBusy}>
          {isBusy ? <Spinner /> : <Icon className="doc-export-sign" of="download" size={14} />}
          <span>{artifacts(isBusy ? 'export.exporting' : 'export.export')}</span>
          {!isBusy && <Icon of="chevDown" size={12} />}
        </Button>
      }
    />
  )
}
