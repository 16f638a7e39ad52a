import type { Store } from '../../../lib/store'
import type { PublishController } from '../../state/publishing/controller'
import type { StatsController } from '../../state/publishing/stats'
import type { SharingView } from './sharing-view'
import type { ShareMenu } from './use-share-menu'

export interface PublishMenuProps {
  readonly controller: PublishController
  readonly stats: StatsController
  /** Elsewhere it may be opened, too. */
  readonly isOpen: Store<boolean>
  /** Why it cannot be used. */
  readonly disabledReason?: string
  readonly noun?: 'app' | 'doc'
  /** The page follows every edit by itself, as documents do: there is nothing to update. */
  readonly followsEdits?: boolean
}

export interface SharePanelProps extends Omit<PublishMenuProps, 'isOpen' | 'disabledReason'> {
  readonly view: SharingView
  readonly menu: ShareMenu
  readonly onClose: () => void
}

export interface PasswordProps {
  readonly password: string
  readonly onPassword: (password: string) => void
}

/** Does nothing where there is no other password to save. */
export const savePassword = async (props: SharePanelProps & PasswordProps): Promise<void> => {
  const { controller, menu, view, password, onPassword } = props
  const next = password.trim()
  if (!next || next === view.state.accessPassword) return
  if (!(await controller.publish({ mode: 'password', password: next }, view.approval))) return
  onPassword('')
  menu.show('summary')
}
