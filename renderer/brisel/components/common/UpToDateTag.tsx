import { useTexts } from '../../../lib/i18n'
import { Icon, Spinner } from '../../../ui'
import type { SavedFlash } from './use-saved-flash'
import './common.css'

interface UpToDateTagProps {
  readonly state?: SavedFlash
  readonly label?: string
}

/** Stands where the button would be when there is nothing to save. */
export function UpToDateTag({ state = null, label }: UpToDateTagProps) {
  const t = useTexts('shell')
  const texts = { saving: t('upToDateSaving'), saved: t('upToDateSaved') }
  return (
    // Drawn anew with each state, so that each is read out.
    <output key={state ?? 'idle'} className="up-to-date">
      {state === 'saving' ? <Spinner /> : <Icon of="check" size={14} />}
      {state ? texts[state] : (label ?? t('upToDate'))}
    </output>
  )
}
