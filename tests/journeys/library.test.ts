/*
 * Tells one long story in a single app: a skill is drafted, saved, edited, tried and switched off,
 * then an artifact is deleted and a memory corrected and reset. Later steps need what earlier ones
 * left behind, so their order matters. Screens on the way are also checked for accessibility, and
 * the server is asked directly where the page alone would prove too little.
 */
import { expect, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp } from './tools/app'

/**
 * Opens a template string that whoever uses it must close behind the path. With "/memory/" the
 * page gets the address ending in "/api/v1/memory/" within backticks, and fills in the port
 * itself.
 */
const server = '`http://127.0.0.1:${vekkotron.serverPort}/api/v1'

const ask = (app: JourneyApp, path: string) =>
  app.evaluate<string>(`fetch(${server}${path}\`).then((answer) => answer.text())`)

/** What the agent drafts, makes and remembers: a person keeps it, corrects it and takes it back. */
test('a drafted skill is saved and used, a result found and deleted, a memory corrected', () =>
  journey('library', { isSetUp: true }, async (app) => {
    const typed = () => app.evaluate<string>(`document.querySelector('#root textarea').value`)
    await app.click('#root textarea')
    await app.type('/scenario page')
    await app.press('Enter')
    await app.see('Here is the page for the bakery')
    await app.click('Reply…')
    await app.type('/scenario skill')
    await app.press('Enter')
    await app.click('Save skill')
    await app.see('Saved to your skills')

    await app.click('Skills library')
    await app.click('complaint-reply')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Edit complaint-reply')
    await app.click('[placeholder^="Summarize my recent work"]')
    expect(await accessFaults(app)).toEqual([])
    // Puts the caret behind the last line, so that the new sentence is added and replaces nothing.
    await app.press('Control+End')
    await app.type('\nNever use emoji.')
    await app.click('Save')
    await app.see('Saved complaint-reply.')
    await app.see('Never use emoji.')
    await app.click('More actions for complaint-reply')
    await app.click('Try in chat')
    await expect.poll(typed).toBe('/complaint-reply ')

    // Switched off, it is not offered any more.
    await app.click('Skills library')
    await app.click("Turn off: Vekko won't use this skill")
    await app.see('Disabled')
    expect(await accessFaults(app)).toEqual([])
    await app.click('New task')
    await app.type('/')
    // Seeing another skill first shows that the list has come; before that, the absence of the
    // disabled one would mean nothing.
    await app.see('skill-creator')
    await app.notSee('Answers a complaint')

    await app.click('Live Artifacts')
    await app.see('Search artifacts')
    await app.press('Control+k')
    await app.type('nordlicht')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Artifact menu')
    await app.click('Delete')
    // The first click asks for the deletion, the second confirms it.
    await app.click('Delete')
    await app.see('No artifacts yet')

    // Puts in a rule through the server, so that there is an entry to correct.
    await app.evaluate(`fetch(${server}/memory/\`, {
      method: 'PUT',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ scope: 'global', category: 'rules', content: 'Write in Welsh' }),
    })`)
    await app.click('Memories')
    await app.click('Rules')
    await app.click('Edit')
    await app.type('Write in English, not as before: ')
    await app.click('Save')
    await app.see('Saved Rules memory.')
    expect(await accessFaults(app)).toEqual([])
    // The correction was typed in front of the old words, so the stored content must begin with
    // it.
    expect(await ask(app, '/memory/')).toContain('"content":"Write in English')
    await app.click('Reset my memory')
    await app.see('Reset your memory?')
    await app.click('Reset my memory')
    await app.see('No memory entries found.')
  }))
