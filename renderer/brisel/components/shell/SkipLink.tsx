import { useTexts } from '../../../lib/i18n'
import { Button } from '../../../ui'
import './app-shell.css'

const toPage = (): void => {
  const page = document.querySelector<HTMLElement>('.workspace-panel:not([hidden])')
  if (!page) return
  page.tabIndex = -1
  page.focus({ preventScroll: true })
}

/** The first stop of all: whoever has no mouse need not go through the sidebar to get to the page. */
export function SkipLink() {
  const t = useTexts('shell')
  return (
    <Button size="sm" className="skip-link" onClick={toPage}>
      {t('sidebar.skip')}
    </Button>
  )
}
