import { useTexts } from '../../../../lib/i18n'
import { useStore } from '../../../../lib/store'
import { Button, Icon, type ButtonSize } from '../../../../ui'
import { useSession } from '../session'

/** Settles what was changed and is not saved yet. */
export function SaveButtons({ size }: { readonly size: ButtonSize }) {
  const t = useTexts('artifacts')
  const { workspace } = useSession()
  const isSaving = useStore(workspace.state).status === 'saving'
  return (
    <>
      <Button variant="subtle" size={size} disabled={isSaving} onClick={workspace.discard}>
        {t('revisionBar.discard')}
      </Button>
      <Button
        variant="primary"
        size={size}
        busy={isSaving}
        title={t('revisionBar.saveTooltip')}
        onClick={() => void workspace.save()}
      >
        <Icon of="save" size={size === 'sm' ? 14 : 12} />
        {t(isSaving ? 'revisionBar.saving' : 'revisionBar.save')}
      </Button>
    </>
  )
}
