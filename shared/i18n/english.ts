import app from './locales/en/app.json'
import { sourceTranslator } from './translate'

/** The English texts of the namespace that the shared modules word themselves in. */
export const englishApp = sourceTranslator<'app'>(app)
