/**
 * All English texts. What comes after the welcome imports this: so an English page never waits for its
 * words, and the welcome doesn't wait for those of other screens.
 */
import { SOURCE_LOCALE } from '../../shared/i18n/locales'
import type { Catalogue } from '../../shared/i18n/translate'
import { addCatalogue, hasCatalogue, namespaceOf } from './messages'

const catalogues = import.meta.glob<Catalogue>(
  ['../../shared/i18n/locales/en/*.json', '!**/desktop.json'],
  { eager: true, import: 'default' },
)
for (const [path, catalogue] of Object.entries(catalogues)) {
  const namespace = namespaceOf(path)
  if (!hasCatalogue(SOURCE_LOCALE, namespace)) addCatalogue(SOURCE_LOCALE, namespace, catalogue)
}
