import type { IconName } from '../../../ui'
import type { ShareState } from '../../lib/sharing/share-state'

const ICONS: Readonly<Partial<Record<ShareState['kind'], IconName>>> = {
  org: 'building',
  specific: 'people',
  public: 'globe',
  password: 'lock',
}

/** What stands for an audience, before the word "Shared". */
export const shareKindIcon = (kind: ShareState['kind']): IconName => ICONS[kind] ?? 'personPlus'
