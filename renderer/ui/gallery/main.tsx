/*
 * Renders the gallery with the theme, skin and language that the address asks for, or with dark,
 * normal and English.
 */
import { createRoot } from 'react-dom/client'
import { normalizeLocale } from '../../../shared/i18n/locales'
import { applyLocale } from '../../lib/i18n'
import { Gallery } from './Gallery'
import { holdStates } from './held-states'
import { samplesFor } from './samples'

// ?theme=light, ?skin=8bit, ?lang=de
const asked = new URLSearchParams(location.search)
document.body.dataset['theme'] = asked.get('theme') === 'light' ? 'light' : 'dark'
document.body.dataset['skin'] = asked.get('skin') ?? 'normal'
const language = normalizeLocale(asked.get('lang')) ?? 'en'
// Nothing is drawn until this settles, and if it rejects the module stops here with an empty page.
await applyLocale(language)
document.documentElement.lang = language
const root = document.getElementById('root')
if (root) createRoot(root).render(<Gallery words={samplesFor(language)} />)
holdStates()
