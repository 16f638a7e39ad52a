/*
 * Draws a placeholder with a spinner while a preview loads; being aria-hidden, it tells screen
 * readers nothing of the wait.
 */
import { useTexts } from '../../../lib/i18n'
import { Spinner } from '../../../ui'
import './preview-watermark.css'

/** Stands where a preview will be. */
export function PreviewWatermark() {
  const t = useTexts('artifacts')
  return (
    <div className="preview-watermark" aria-hidden="true">
      <b>{t('body.previewWatermark')}</b>
      <p>
        <Spinner /> {t('documentPreview.loading')}
      </p>
    </div>
  )
}
