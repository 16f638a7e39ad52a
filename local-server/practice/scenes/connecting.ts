/*
 * Plays four short scenes in which an agent asks for access to a system outside the chat. Three of
 * them end their words with a form, which is looked up by id in the connector catalogue and
 * written into the answer as a fenced block. The fourth emits a drafted connector as an event and
 * then talks about it. The scenes do not wait for a reply: each is over once its text is out.
 */
import { catalogueWith } from '../../connectors/catalogue'
import type { Scenario } from './director'

/** As an agent writes it: a fence that the page takes for a form. */
function formFor(id: string): string {
  // Built anew for each form, so the origin is read when a scene plays and not when the module
  // loads.
  const catalogue = catalogueWith(process.env.BRISEL_PROVIDER_ORIGIN ?? '')
  const form = catalogue.find((entry) => entry.id === id)?.form
  const actions = [
    { id: 'cancel', label: 'Cancel', kind: 'cancel' },
    { id: 'submit', label: 'Submit', kind: 'primary' },
  ]
  // The actions follow the spread and so replace any that the entry brings. JSON on a single line
  // escapes line breaks within strings, so no text in the form can close the fence early. An id
  // that the catalogue lacks leaves a form with nothing but the two actions.
  return `\n\n\`\`\`data-vault-form\n${JSON.stringify({ ...form, actions })}\n\`\`\`\n`
}

const database: Scenario = {
  name: 'database',
  shows: 'asks for access to a database',
  async play({ think, say }) {
    await think('The till keeps its orders itself. I need an account that may read them.')
    await say(
      `The till keeps its orders in a Postgres database. Give me an account that may read it, and the page looks for new orders every five minutes.${formFor('postgres')}`,
    )
  },
}

const account: Scenario = {
  name: 'account',
  shows: 'asks for access to your files',
  async play({ think, say }) {
    await think('The price sheet lies in a drive that is not connected.')
    await say(
      `The price sheet is in your Google Drive, which isn’t connected yet.${formFor('google_drive')}`,
    )
  },
}

const key: Scenario = {
  name: 'key',
  shows: 'asks for a key, and shows what it opens',
  async play({ say }) {
    await say(
      `Your stock list is in Airtable. A key that may read is enough.${formFor('airtable')}`,
    )
  },
}

const TILL = {
  connector_id: 'nordlicht_till',
  label: 'Nordlicht till',
  description: 'Orders and stock from the till in the shop.',
  help_url: 'https://till.example/settings/export',
  usage_notes:
    'Reads new orders every five minutes, and the stock once a night. It never changes an order.',
  fields: [
    {
      name: 'api_key',
      label: 'API key',
      secret: true,
      required: true,
      placeholder: 'till_7f3c…',
      help: 'A key that may only read is enough.',
    },
    { name: 'shop_id', label: 'Shop number', required: true, placeholder: '2' },
    { name: 'since', label: 'Since', placeholder: '2026-01-01', help: 'Leaves older orders out.' },
  ],
}

const connector: Scenario = {
  name: 'connector',
  shows: 'writes a connector for a system that has none',
  async play({ stage, think, say }) {
    await think('The till has an interface of its own. I can describe how it is reached.')
    // The draft goes out whole, before the words about it, which `say` spreads over time.
    stage.emit({ type: 'response.connector_drafted', connector: TILL })
    await say(
      'The till answers over an interface of its own, and nobody has a connector for it yet. I wrote one that reads orders and changes nothing.',
    )
  },
}

export const connecting: readonly Scenario[] = [database, account, key, connector]
