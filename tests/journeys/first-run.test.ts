// A person's first minutes with the app: terms, theme, a provider's key, the installation, the home screen.
import { chmodSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp } from './tools/app'

const KEY = 'sk-journey'
const MODEL = 'claude-sonnet-4-6'
const HOME = 'New task'

/** A provider that knows one key, in the way of each kind, and what it was asked for. */
async function startProvider() {
  const asked: string[] = []
  const server = createServer((request: IncomingMessage, response) => {
    asked.push(request.url ?? '')
    const { authorization, 'x-api-key': key } = request.headers
    const isKnown = key === KEY || authorization === 'Bearer not-needed'
    response.writeHead(isKnown ? 200 : 401, { 'Content-Type': 'application/json' })
    response.end(isKnown ? '{}' : '{"error":{"message":"invalid x-api-key"}}')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  const { port } = server.address() as AddressInfo
  const address = `http://127.0.0.1:${port}`
  return { asked, address, env: { BRISEL_ANTHROPIC_URL: address } }
}

/** What the local server has been told to use. */
const chosen = (app: JourneyApp) =>
  app.evaluate<Readonly<Record<string, string>>>(`(async () => {
    const answer = await fetch(\`http://127.0.0.1:\${vekkotron.serverPort}/api/v1/settings/\`)
    const rows = await answer.json()
    return Object.fromEntries((rows.settings ?? rows).map(({ key, value }) => [key, value]))
  })()`)

test('with the mouse, from a fresh home to the home screen', async () => {
  const { env, asked } = await startProvider()
  await journey('first-run-mouse', { env }, async (app) => {
    await app.see('Get started')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Terms of Service')
    await app.see('TERMS OF SERVICE')
    expect(await accessFaults(app)).toEqual([])
    await app.click('← BACK')
    await app.click('.arcade-theme-toggle')
    expect(await app.evaluate('document.body.dataset.theme')).toBe('light')

    await app.click('Continue without an account →')
    // A model is chosen already, before there is a server to name any.
    await app.see('Claude Sonnet 4.6')
    expect(await accessFaults(app)).toEqual([])
    await app.click('sk-ant-…')
    await app.type(KEY)
    await app.click('Connect')
    await app.see('LOADING WORLD')
    expect(await accessFaults(app)).toEqual([])
    await app.see('SETUP COMPLETE!')
    await app.see(HOME)
    expect(await accessFaults(app)).toEqual([])
    expect(asked).toEqual(['/v1/messages'])
    expect(await chosen(app)).toMatchObject({
      planning_provider: 'anthropic',
      planning_model: MODEL,
      coding_model: MODEL,
      anthropic_api_key: '***',
    })
    await app.reload()
    await app.see(HOME)
  })
})

test('with the keyboard, to a model server of one’s own', async () => {
  const { address, asked } = await startProvider()
  await journey('first-run-keyboard', {}, async (app) => {
    const focused = () =>
      app.evaluate<string>(
        // A field that must be filled has a star behind its name.
        `(document.activeElement.ariaLabel ?? (document.activeElement.labels?.[0] ?? document.activeElement).textContent).replace(/ [*]$/, '')`,
      )
    const tabTo = async (name: string) => {
      for (let presses = 0; presses < 12; presses += 1) {
        await app.press('Tab')
        if ((await focused()) === name) return
      }
      throw new Error(`No Tab leads to "${name}"`)
    }
    await app.see('Get started')
    await expect.poll(() => app.evaluate('document.hasFocus()')).toBe(true)
    expect(await focused()).toBe('Get started')
    await tabTo('Toggle colour theme')
    await app.press('Enter')
    expect(await app.evaluate('document.body.dataset.theme')).toBe('light')
    await app.press('Shift+Tab')
    expect(await focused()).toBe('Privacy Policy')
    await app.press('Enter')
    await app.see('PRIVACY POLICY')
    expect(await focused()).toBe('← BACK')
    await app.press('Escape')
    await app.see('Get started')

    await tabTo('Continue without an account →')
    await app.press('Enter')
    await app.see('Use your own key')
    await tabTo('Custom')
    await app.press('Space')
    await tabTo('Base URL')
    await app.type(`${address}/v1`)
    await tabTo('Model')
    await app.type('mine')
    await tabTo('API Key (optional)')
    await app.press('Enter')
    await app.see('LOADING WORLD')
    await app.see(HOME)
    expect(asked).toEqual(['/v1/models', '/v1/chat/completions'])
    expect(await chosen(app)).toMatchObject({
      planning_provider: 'openai_compatible',
      planning_model: 'mine',
      openai_base_url: `${address}/v1`,
    })
  })
})

test('every step can fail, says so, and works the next time', async () => {
  const { env } = await startProvider()
  await journey('first-run-failures', { env }, async (app) => {
    await app.click('Continue without an account →')
    await app.click('Claude Sonnet 4.6')
    await app.click('Custom...')
    await app.see('[placeholder="Enter model ID..."]')
    await app.type(MODEL)
    await app.click('sk-ant-…')
    await app.type('wrong')
    await app.press('Enter')
    await app.see('invalid x-api-key')

    // The field has the focus again.
    await app.press('Control+a')
    await app.type(KEY)
    const folder = join(app.home, 'brisel')
    // A file stands where the folder for the settings was.
    renameSync(folder, `${folder}.away`)
    writeFileSync(folder, '')
    await app.press('Enter')
    await app.see('[role="alert"]')
    rmSync(folder)
    renameSync(`${folder}.away`, folder)
    // What was typed is still there behind the account's card.
    await app.click('Continue without an account →')

    const uv = join(app.home, 'home/.local/bin/uv')
    const working = readFileSync(uv, 'utf8')
    const broken = 'if [ "$2" = install ]; then echo "no space left"; exit 1; fi'
    writeFileSync(uv, working.replace('\n', `\n${broken}\n`))
    chmodSync(uv, 0o755)
    await app.click('Connect')
    await app.see('Failed at:')
    await app.see('no space left')
    writeFileSync(uv, working)

    await app.click('↻ TRY AGAIN')
    await app.click('CANCEL INSTALL')
    await app.see('Installation cancelled.')
    await app.click('↻ TRY AGAIN')
    await app.see('SETUP COMPLETE!')
    await app.see(HOME)
  })
})
