import { SOURCE_LOCALE, type SupportedLocale } from '../../../shared/i18n/locales'
import type { Stage, Task } from '../agent'
import { whatIsLookedAt } from '../../documents/for-agent'
import { nameOfLanguage } from '../texts/texts'
import { appGuide, browserOff } from './app-guide'
import { toldOfRest } from './brief'
import type { Brief } from './brief'
import { toldOfFiles } from './made-files'

const SYSTEM = `You are Vekko, an agent that works for a person in a desktop app.
Answer in the person's language, in Markdown. Be brief and concrete.`

/** The app's own examples are in its source language, whatever the person speaks. */
function whatTheySpeak(locale: SupportedLocale): string {
  const name = nameOfLanguage(locale)
  return locale === SOURCE_LOCALE
    ? ''
    : `\nTheir app is in ${name}, but the examples that it offers as messages are in English. Answer those in ${name}, too, and write what you make for them in it.`
}

const HOW_TO_MAKE_FILES = `When the person wants something to keep, such as a page, an app, a Word file
or a table, write it with the tool create_file and then say in a sentence or two what you made. Pages
are one HTML file with its styles and scripts inside, that works without a network. Pictures and other
files that the person attached can be used in it by their names. To change what is
there already, read it if you don't see it here, and use change_file. What people read and go on writing
themselves, such as a report, notes or a plan, is a doc: create_doc, read_doc and change_doc. Of their other
tasks you know only what was made in them: list_files.`

const AS_A_DOCUMENT = `The person wants the answer to the last message as a document. Write all of it with
create_doc, and say in the chat only in a sentence what it holds.`

/** What a model is told of a task besides its conversation, with whatever is left of the brief. */
export function systemFor(task: Task, stage: Stage): (brief: Brief) => string {
  const { locale, docContext } = task
  const doc = docContext && stage.documents.read(String(docContext['artifactId']))
  const lookedAt = docContext && doc ? whatIsLookedAt(docContext, doc) : ''
  return (brief) =>
    [
      `${SYSTEM}${whatTheySpeak(locale)}\nToday is ${new Date().toDateString()}.`,
      appGuide(locale),
      brief.tools.some(({ name }) => name === 'create_file') ? HOW_TO_MAKE_FILES : '',
      task.browserOff ? browserOff(locale) : '',
      brief.instructions,
      ...toldOfFiles(brief.files, brief.tools.length > 0),
      lookedAt,
      ...toldOfRest(brief),
      brief.tools.length > 0 && task.asDocument ? AS_A_DOCUMENT : '',
    ]
      .filter((part) => part !== '')
      .join('\n\n')
}
