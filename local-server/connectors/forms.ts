/** The pieces of which the catalogue's forms are made, in the words that the page reads. */
export interface Field {
  readonly name: string
  readonly label: string
  readonly type?: 'text' | 'password' | 'url' | 'select' | 'textarea' | 'boolean'
  readonly secret?: boolean
  readonly required?: boolean
  readonly placeholder?: string
  readonly default?: string | boolean
  readonly help?: string
  readonly options?: readonly { readonly value: string; readonly label: string }[]
}
export interface Method {
  readonly id: string
  readonly label: string
  readonly description: string
  readonly recommended?: boolean
  readonly fields: readonly Field[]
  readonly how_to?: string
  readonly oauth?: object
  readonly submit_action?: 'oauth_launch'
  /** What it asks for where an organisation's server keeps the connection. */
  readonly cloud?: object
}

export const secretField = (name: string, label: string, more: Partial<Field> = {}): Field => ({
  name,
  label,
  type: 'password',
  secret: true,
  required: true,
  ...more,
})

const field = (name: string, label: string, more: Partial<Field> = {}): Field => ({
  name,
  label,
  type: 'text',
  required: true,
  ...more,
})

/** A key that a person makes in the service's own settings. */
export const keyMethod = (service: string, more: Partial<Method> = {}): Method => ({
  id: 'api_key',
  label: 'Access key',
  description: `A key that you make in the settings of ${service}.`,
  fields: [secretField('api_key', 'Access key', { placeholder: 'Any text will do here' })],
  how_to: `1. Open **Settings** in ${service}.\n2. Choose **Access keys**, then **New key**.\n3. Copy the key and put it in here.`,
  ...more,
})

const databaseFields = (port: string): readonly Field[] => [
  field('host', 'Host', { placeholder: 'db.example.com' }),
  field('port', 'Port', { default: port, required: false }),
  field('database', 'Database'),
  field('schema', 'Schema', { required: false }),
  field('username', 'Username', { help: 'An account that may only read is enough.' }),
  secretField('password', 'Password'),
]

/** Host, account and password. */
export const databaseMethod = (port: string): Method => ({
  id: 'password',
  label: 'Username and password',
  description: 'Connects to a server that this machine can reach.',
  fields: databaseFields(port),
  cloud: {
    available: true,
    description: 'Connects to a server that the organisation can reach.',
    fields: databaseFields(port),
  },
  how_to:
    'Ask whoever looks after the database for **host**, **port** and an account that may read.\n\nA database on this machine has the host `127.0.0.1`.',
})

/** The person's own client at a service, with which the app signs in by itself. */
export const ownClientMethod = (service: string, oauth: object): Method => ({
  id: 'oauth_own_client',
  label: 'Your own OAuth app',
  description: 'Uses a client ID that you register yourself.',
  submit_action: 'oauth_launch',
  oauth,
  fields: [
    field('client_id', 'Client ID'),
    secretField('client_secret', 'Client secret', { required: false }),
  ],
  how_to: `Register an app with ${service}, with the way back \`http://127.0.0.1/callback\`, and copy its client ID.`,
})

/** The page has a form of its own for it, and takes the steps from here. */
export const sharePointMethod: Method = {
  id: 'app',
  label: 'Your own app',
  description: 'Reads the sites that an admin lets it read.',
  fields: [
    field('tenant_id', 'Directory (tenant) ID'),
    field('client_id', 'Application (client) ID'),
    secretField('client_secret', 'Client secret'),
    field('site_urls', 'Site addresses', { type: 'textarea' }),
  ],
  how_to:
    '1. Register an app in **Microsoft Entra**.\n2. Give it the application permission `Sites.Selected`, and grant admin consent.\n3. Create a client secret.\n4. Give the app read access to each site.',
}
