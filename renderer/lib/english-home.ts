/**
 * The English texts of home and the chat. So an English page never waits for its words, and the home
 * screen doesn't wait for those of later screens, which come with `english.ts`.
 */
import chat from '../../shared/i18n/locales/en/chat.json'
import { reasoning, taskActions } from '../../shared/i18n/locales/en/code.json'
import models from '../../shared/i18n/locales/en/models.json'
import projects from '../../shared/i18n/locales/en/projects.json'
import { SOURCE_LOCALE } from '../../shared/i18n/locales'
import { addCatalogue, hasCatalogue } from './messages'

for (const [namespace, texts] of Object.entries({
  chat,
  models,
  projects,
  code: { reasoning, taskActions },
})) {
  if (!hasCatalogue(SOURCE_LOCALE, namespace)) addCatalogue(SOURCE_LOCALE, namespace, texts)
}
