/*
 * Shows the outcome of an import: how many files were copied and, if any were skipped, each path
 * with its reason. It only draws what it is given, and its one button hands control back through
 * onDone.
 */
import { textOf } from '../../../../shared/json'
import { useTexts } from '../../../lib/i18n'
import { Button, Callout, ModalBody, ModalFooter } from '../../../ui'
import type { importSharePointFiles } from '../../api/connections/sharepoint'
import { takeFocus } from '../custom-mcp/take-focus'
import './sharepoint.css'

/**
 * Derived from what the request resolves to, so the two can't drift apart. The import is for types
 * only and loads nothing at run time.
 */
export type ImportResult = Awaited<ReturnType<typeof importSharePointFiles>>

interface SharePointImportResultProps {
  readonly result: ImportResult
  readonly onDone: () => void
}

export function SharePointImportResult({ result, onDone }: SharePointImportResultProps) {
  const t = useTexts('library')
  const { imported, skipped } = result
  return (
    <>
      <ModalBody>
        <Callout variant="success" aria-live="polite">
          {t('sharepoint.import.imported', { count: imported.length })}
        </Callout>
        {skipped.length > 0 && (
          <div className="sharepoint-skipped">
            <p>{t('sharepoint.import.skipped', { count: skipped.length })}</p>
            <ul>
              {skipped.map(({ path, reason }) => (
                <li key={textOf(path)}>
                  {textOf(path)}: {textOf(reason)}
                </li>
              ))}
            </ul>
          </div>
        )}
      </ModalBody>
      <ModalFooter>
        <Button variant="primary" ref={takeFocus} onClick={onDone}>
          {t('sharepoint.import.done')}
        </Button>
      </ModalFooter>
    </>
  )
}
