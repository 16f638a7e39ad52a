/** All English texts. Each part of the page that loads apart brings them along. */
import { SOURCE_LOCALE } from '../../../shared/i18n/locales'
import type { Catalogue } from '../../../shared/i18n/translate'
import { addCatalogue, completeEnglish, namespaceOf } from './messages'

const catalogues = import.meta.glob<Catalogue>(
  ['../../../shared/i18n/locales/en/*.json', '!**/desktop.json'],
  { eager: true, import: 'default' },
)
for (const [path, catalogue] of Object.entries(catalogues)) {
  addCatalogue(SOURCE_LOCALE, namespaceOf(path), catalogue)
}
completeEnglish()
