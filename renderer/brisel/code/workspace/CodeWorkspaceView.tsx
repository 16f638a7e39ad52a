import { useEffect } from 'react'
import { useTexts } from '../../../lib/i18n'
import { EmptyState, PixelSprite } from '../../../ui'
import { trackCodeViewOpened } from '../../lib/analytics/code'
import '../../components/shell/app-shell.css'

interface CodeWorkspaceViewProps {
  /** Another workspace shows otherwise: this one waits as it is, and asks nobody for anything. */
  readonly isActive: boolean
}

/** The workspace for code: tasks that work on a person's own projects. */
export function CodeWorkspaceView({ isActive }: CodeWorkspaceViewProps) {
  const t = useTexts('code')
  useEffect(() => {
    if (isActive) trackCodeViewOpened()
  }, [isActive])
  return (
    <EmptyState
      className="screen-state"
      icon={<PixelSprite name="wrench" size={48} />}
      title={t('tasksView.empty.title')}
      description={t('tasksView.empty.description')}
    />
  )
}
