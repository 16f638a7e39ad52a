import { asText, type JsonRecord } from '../../../shared/json'
import { shortened } from '../browser/page-text'
import { refused, succeeded } from './tool'
import type { ToolAnswer, Workplace } from './tool'
import type { BrowserTool } from './browser-tool'

/** Tabs of this task, and addresses that the agent keeps for later tasks of the project. */
export function browserTabs(
  { stage: { browser }, stores, task }: Workplace,
  page: () => Promise<ToolAnswer>,
): BrowserTool {
  const project = stores.projects
    .of(stores.conversations.get(task.conversationId) ?? {})
    .id.replaceAll(/[^\w-]/g, '_')
    .slice(0, 64)

  return {
    name: 'browser_tabs',
    description:
      'Lists the browser’s tabs, opens, switches to or closes one. Also keeps the open page for later tasks of this project under a name, and finds, opens or forgets such pages.',
    parameters: {
      action: {
        type: 'string',
        enum: ['list', 'new', 'switch', 'close', 'keep', 'open_kept', 'forget_kept'],
      },
      tab: { type: 'string', description: 'The id of a tab, for switch and close' },
      name: { type: 'string', description: 'The name of a kept page' },
      notes: { type: 'string', description: 'What a later task should know of it' },
    },
    required: ['action'],
    tells: () => ({ action: 'tabs' }),
    async run(args) {
      const { action, tab, name, notes } = args
      switch (action) {
        case 'new':
          await browser.newTab()
          return page()
        case 'switch':
          await browser.switchTab(asText(tab))
          return page()
        case 'close':
          await browser.closeTab(asText(tab))
          return page()
        case 'keep': {
          const { url } = await browser.read(0)
          await browser.saveTab({ project, name, url, notes })
          return succeeded(`Kept ${url}.`)
        }
        case 'open_kept': {
          const kept = (await browser.savedTabs(project)).find((one) => one.name === name)
          if (!kept) return refused(`No page is kept as ${JSON.stringify(asText(name))}.`)
          await browser.step({ action: 'navigate', url: asText(kept.url) })
          return page()
        }
        case 'forget_kept':
          await browser.forgetTab(project, asText(name))
          return succeeded('Forgotten.')
        default:
          return succeeded(
            `Open tabs:\n${listTabs(await browser.tabs())}\n\nKept for this project:\n${listed(await browser.savedTabs(project), describeKept)}`,
          )
      }
    },
  }
}

const listed = (rows: readonly JsonRecord[], describe: (row: JsonRecord) => string) =>
  rows.length === 0 ? '- none' : rows.map((row) => `- ${describe(row)}`).join('\n')

export const listTabs = (tabs: readonly JsonRecord[]): string => listed(tabs, describeTab)

const describeTab = ({ id, title, url, active }: JsonRecord) =>
  `${asText(id)}${active === true ? ' (shown)' : ''}: ${asText(title)} ${shortened(asText(url))}`

const describeKept = ({ name, url, notes }: JsonRecord) =>
  `${JSON.stringify(name)}: ${asText(url)} ${asText(notes)}`
