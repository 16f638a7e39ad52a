import { sharedTranslator } from '../../../lib/i18n'
import type { SavedConnection } from '../../api/connections/connectors'
import {
  connectFileService,
  connectionsOf,
  type FileService,
} from '../../state/connections/picked-files'
import { confirm } from '../../state/dialogs'

/** The accounts to pick from. Whoever has none is asked to connect one; none when they turn away. */
export async function accountsOf(service: FileService): Promise<readonly SavedConnection[]> {
  const known = await connectionsOf(service)
  if (known.length > 0) return known
  const t = sharedTranslator('app')
  const name = service.engine === 'notion' ? 'notion' : 'drive'
  const isWanted = await confirm({
    title: t(`${name}.connectTitle`),
    message: t(`${name}.connectMessage`),
    confirmLabel: t('common.connect'),
    cancelLabel: t('common.cancel'),
  })
  if (!isWanted) return []
  await connectFileService(service)
  return connectionsOf(service)
}
