// Somebody new finds their way: from an example to what the agent did for it, and to the better model.
import { expect, test } from 'vitest'
import { journey, type JourneyApp } from './tools/app'
import { startHosted } from './tools/hosted'
import { AS_PAGE, startModelServer } from './tools/model-server'

const SIZE = { width: 1200, height: 800 }

const doneSteps = (app: JourneyApp) =>
  app.evaluate<readonly string[]>(
    `[...document.querySelectorAll('.first-step[data-done] .name')].map((name) => name.textContent)`,
  )

test('an example, what was done for it, and what could come next', async () => {
  const { url } = await startHosted()
  await journey(
    'an example',
    { isSetUp: true, size: SIZE, env: { QUORL_API_HOST: url } },
    async (app) => {
      await app.see('Get to know Brisel')
      expect(await doneSteps(app)).toEqual([])
      await app.click('Build an online store for a small business')
      await app.click('Try this example')
      await app.see('.chat-artifact-title')
      expect(await doneSteps(app)).toEqual(['Try an example'])

      await app.click('#root textarea')
      await app.type('Show me some research')
      await app.press('Enter')
      // Offered once the turn has ended, and its steps are put away.
      await app.see('Turn it into a page')
      await app.click('.log-head')
      await app.click('Read file: bakery/flour.csv')
      await app.see('2026-11,1.18,1.43')
      await app.click('.scratchpad [role=tab]')
      await app.see('Grain report, autumn 2026')
      await app.press('Escape')
      await app.notSee('.scratchpad')

      await app.click('Turn it into a page')
      await app.see('Turn this into a web page I can share.')

      await app.click('Close checklist')
      await app.reload()
      await app.see('Recent tasks')
      await app.notSee('Get to know Brisel')
    },
  )
})

test('one task for two models, and on with the better answer', async () => {
  const models = await startModelServer(undefined, 'small-model', 'large-model')
  await journey('two models', { isSetUp: true, ownModel: models, size: SIZE }, async (app) => {
    await app.click('Compare Models')
    await app.see('.versus-text:focus')
    await app.type('Which bread keeps longest?')
    await app.click('Model A')
    await app.click('small-model')
    await app.click('Model B')
    await app.click('large-model')
    await app.click('Start comparison')
    await app.see('That was question 1. – small-model')
    await app.see('That was question 1. – large-model')

    // Whoever writes on while both work presses nothing, and has the caret back after that.
    await app.click('.versus-text')
    await app.type(`And which is cheapest, ${AS_PAGE}?`)
    await app.press('Enter')
    await app.press('Space')
    await app.see('That was question 2. – large-model')
    await app.see('.versus-text:focus')
    expect(await app.evaluate(`document.querySelector('.verdict [aria-checked=true]')`)).toBeNull()
    await app.click('Compare Models')
    await app.click('Which bread keeps longest?')
    await app.see('That was question 2. – large-model')

    // The button of the second side, which the dialog then asks about.
    await app.click('Continue')
    await app.see('Continue with large-model')
    await app.press('Enter')
    await app.notSee('Continue with large-model')
    // What it made came along.
    await app.see('.chat-dock .composer-frame')
    await app.see('.chat-artifact-title')
    await app.notSee('.chat-artifact-card.is-off')
    await app.click('.composer-frame textarea')
    await app.type('And for a picnic?')
    await app.press('Enter')
    await app.see('That was question 3. – large-model')
  })
})
