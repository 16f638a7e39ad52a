/** Pages of Notion, for a message or for a project. */
import type { SavedConnection } from '../../api/connections/connectors'
import { savePickedFiles } from '../../api/connections/connectors'
import { NOTION } from '../../state/connections/picked-files'
import { openDialog } from '../../state/dialogs'
import { returnAttachments } from '../../state/store/composer'
import { accountsOf } from './connect'
import type { FoundPage } from './page-search'

/** None when the person turns away. */
async function pickPages(): Promise<readonly FoundPage[]> {
  const connections = await accountsOf(NOTION)
  // No connection means the person declined to connect one, or connecting brought none, so the
  // picker is not opened.
  if (connections.length === 0) return []
  // The dialog's code is loaded only when it is needed.
  const load = async () => (await import('./NotionPagePicker')).NotionPagePicker
  const picked = await openDialog<
    { readonly connections: readonly SavedConnection[] },
    readonly FoundPage[]
  >('notion-pages', load, { connections })
  return picked ?? []
}

async function savePages(pages: readonly FoundPage[], project: string): Promise<void> {
  // Saving works per connection, so the pages are grouped by it. Two pages from "work" and one
  // from "home" make two calls, with two entries and one. An empty list makes no call.
  const names = [...new Set(pages.map(({ connectionName }) => connectionName))]
  const entriesOf = (name: string) =>
    pages
      .filter(({ connectionName }) => connectionName === name)
      .map(({ id, title, url }) => ({ id, name: title || 'Untitled', url, projects: [project] }))
  // The calls run side by side. The first failure rejects the whole, but the other calls are
  // already under way and may still succeed.
  await Promise.all(names.map((name) => savePickedFiles(NOTION.engine, name, entriesOf(name))))
}

/** @param composer the key of its drafts */
export async function addNotionPagesToMessage(composer: string, project: string): Promise<void> {
  const pages = await pickPages()
  if (pages.length === 0) return
  // The attachments come before the saving, so a failed save leaves them in the message, as the
  // error text below says.
  returnAttachments(
    composer,
    pages.map(({ id, title, url, workspace, connectionName }) => ({
      id: `notion-${id}`,
      source: 'notion',
      name: title,
      notionPageId: id,
      url,
      workspace,
      connectionName,
    })),
  )
  await savePages(pages, project).catch(() => {
    throw new Error(
      'The pages were added to this message, but could not be saved to the project files.',
    )
  })
}

/**
 * Nothing is attached here, so a failed save reaches the caller with its own error.
 */
export const addNotionPagesToProject = async (project: string): Promise<void> =>
  savePages(await pickPages(), project)
