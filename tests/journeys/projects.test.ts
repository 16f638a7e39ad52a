/*
 * Follows one project through its life in a single app: created with instructions, given a task,
 * found by search, renamed and deleted. The steps build on each other, so the counts and names
 * expected later depend on what was made, renamed or typed before. Text goes to whatever has the
 * focus, which is why a click or a shortcut often comes right before typing.
 */
import { expect, test } from 'vitest'
import { journey } from './tools/app'

/** From a new project to its last task: what a person does there, and what the agent gets of it. */
test('work is gathered in a project, found again, and goes with it', () =>
  journey('projects', { isSetUp: true }, async (app) => {
    // Gives an empty text when nothing matches, so a poll goes on instead of failing on a missing
    // element.
    const main = (what: string) =>
      app.evaluate<string>(`document.querySelector('${what}')?.textContent ?? ''`)

    await app.click('Projects')
    await app.click('New project')
    await app.see('Start a new project')
    await app.type('Bread course')
    await app.click('[placeholder^="Tell the agent"]')
    await app.type('Grams, no cups.')
    await app.click('Create')
    await app.see('Start a new task in Bread course…')
    await app.see('No tasks in this project yet')

    // The instructions were written, and can be changed where they stand.
    await app.click('Instructions')
    await app.see('Grams, no cups.')
    await app.click('Edit')
    await app.type(' One recipe a page.')
    await app.click('Save')
    await app.see('Edit')
    await app.click('Close')

    await app.click('[placeholder^="Start a new task"]')
    await app.type('/scenario page')
    await app.press('Enter')
    await app.see('Reply…')
    await app.click('Bread course')
    await app.see('Tasks')
    await expect.poll(() => main('.rail')).toContain('Artifacts')

    await app.click('Projects')
    // The new project and one that was there before it.
    await app.see('2 projects')
    await app.press('Control+k')
    await app.type('bread')
    await app.see('1 of 2 projects')
    await app.click('Project menu')
    await app.click('Rename…')
    await app.type('Baking')
    await app.press('Enter')
    // The search still stands after the renaming, and "Baking" has no "bread" in it, so the list
    // empties until the search is cleared.
    await app.see('No results for “bread”')
    await app.click('Clear search')
    await app.click('Baking')
    await app.click('Projects')

    await app.click('Recent tasks')
    await app.see('1 of 1')
    await app.type('BAKING')
    // Added to what is already in the field, so the search is for "BAKING powder", which no task
    // fits.
    await app.type(' powder')
    await app.see('No tasks match.')
    await app.press('Escape')
    await app.notSee('No tasks match.')

    await app.click('View all →')
    await app.click('Search tasks')
    await app.type('baking')
    await app.see('1 of 1 tasks')
    await app.click('Projects')
    await app.click('Project menu')
    await app.click('Delete…')
    await app.click('Delete project')
    await app.notSee('Baking')
    await app.see('1 project')
    // The project's only task went with it, and the other project is left.
    await app.see('No tasks yet')
  }))
