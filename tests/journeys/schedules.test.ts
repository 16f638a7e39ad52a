/*
 * Takes two schedules through the app, one made on the schedules page and one from the chat of a
 * finished run. The first is run by hand, paused, edited and deleted, and the text of the page
 * shows after each step what has changed and what has stayed. Both are set to Mondays by the same
 * helper, so the outcome doesn't depend on the day the test runs.
 */
import { expect, test } from 'vitest'
import { accessFaults } from './tools/accessibility'
import { journey, type JourneyApp } from './tools/app'

/** Whatever today is, the dialog offers it: only Monday stays. */
async function everyMonday(app: JourneyApp): Promise<void> {
  await app.click('[aria-label^="How often"]')
  await app.click('Every week')
  await app.see('Monday')
  const isOn = (day: string) => `document.querySelector('[aria-label=${day}]').ariaPressed`
  // On a Monday the day is already pressed, and a click would switch it off. On a Wednesday,
  // Wednesday is switched off first and Monday on after it; the other way round, two days would be
  // pressed and the selector would fit both.
  if ((await app.evaluate(isOn('Monday'))) !== 'true') {
    await app.click('.cadence-days [aria-pressed=true]')
    await app.click('Monday')
  }
  await app.see('Every Monday at')
}

/** From a first schedule to its end: made on its page and in the chat, run, looked at, changed. */
test('a task is scheduled, runs, and tells what came of it', () =>
  journey('schedules', { isSetUp: true }, async (app) => {
    const main = () => app.evaluate<string>(`document.querySelector('.collection').textContent`)

    await app.click('Scheduled Tasks')
    await app.click('Schedule your first task')
    await app.see('Schedule a task')
    await app.type('/scenario research')
    await app.click('Named from the prompt')
    await app.type('Flour prices')
    await everyMonday(app)
    expect(await accessFaults(app)).toEqual([])
    // An impatient person presses twice.
    await app.evaluate(`{
      const save = document.querySelector('.modal-footer .primary')
      save.click()
      save.click()
    }`)
    await app.notSee('Schedule a task')
    // Two presses, but one schedule: the second must not make another.
    await app.see('1 scheduled task')

    await app.click('Run')
    await app.see('Flour prices this year')
    await app.click('Run this on a schedule')
    await app.see('Schedule a task')
    await app.click('Named from the prompt')
    await app.type('Prices again')
    await everyMonday(app)
    await app.click('Schedule')
    await app.see('Scheduled “Prices again”')
    await app.see('Scheduled ✓')

    await app.click('Scheduled Tasks')
    await app.see('2 scheduled tasks')
    expect(await accessFaults(app)).toEqual([])
    await app.click('Flour prices')
    await expect.poll(main).toContain('1 of 1 run succeeded')
    await expect.poll(main).toContain('Manual')
    expect(await accessFaults(app)).toEqual([])
    // Takes out the day and time alone, since the hour isn't known beforehand.
    const timing = /Every Monday at [\d:]+/
    // Kept to compare after the edit, which changes the prompt and must leave the timing as it
    // was.
    const before = timing.exec(await main())?.[0]
    await app.click('Schedule enabled')
    await app.see('Paused')

    await app.click('Actions for Flour prices')
    await app.click('Edit')
    await app.see('Edit scheduled task')
    await app.type(' again')
    await app.click('Save changes')
    await app.notSee('Edit scheduled task')
    await expect.poll(main).toContain('/scenario research again')
    expect(timing.exec(await main())?.[0]).toBe(before)
    // Saving the edit must not start a paused schedule again.
    await app.see('Paused')

    await app.click('Actions for Flour prices')
    await app.click('Delete')
    await app.see('Delete scheduled task?')
    await app.click('.modal-footer .danger-solid')
    await app.see('1 scheduled task')
    // What it brought stays.
    await app.click('Flour prices')
    await app.see('Flour prices this year')
  }))
