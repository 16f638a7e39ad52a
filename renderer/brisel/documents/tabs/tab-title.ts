import { sharedTranslator } from '../../../lib/i18n'

/** What every new tab is called in the document itself, whoever reads it. */
export const NEW_TAB = 'Untitled'

/** What people read as a tab's name. */
export const tabTitle = ({ title }: { readonly title: string }): string =>
  title === NEW_TAB ? sharedTranslator('docs')('page.untitled') : title
