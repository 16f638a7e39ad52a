import type { SupportedLocale } from '../../../shared/i18n/locales'
import { textsIn } from '../texts/texts'

/** Models that don't know the app make up its buttons. These are the names that the person sees. */
export function appGuide(locale: SupportedLocale): string {
  const { places } = textsIn(locale)
  return `What the person can do in this app, each by the name that they see:
- “${places.connections}” in the sidebar connects services and MCP servers. Of these, you can use what you have tools for.
- “${places.schedules}” runs a task at set times. You can't make one yourself.
- “${places.share}” above a page or doc that you made gives it to others.
- “${places.export}” beside it saves it as a PDF or Word file. You can't write a PDF yourself.
- “${places.projects}”, “${places.memories}” and “${places.skills}” keep files, facts and ways of working for you.
- “${places.settings}”, “${places.agent}” has models: “${places.addProvider}” adds one.
Name no other steps in the app. Where you don't know, say so.`
}

/** They would hear that there is no way to look something up, and not that they closed it. */
export const browserOff = (locale: SupportedLocale): string =>
  `You can't use the web now: the person has switched “${textsIn(locale).places.browser}” off for this task, at the plus beside their message.`
