/*
 * Drives documents by keyboard and checks where the focus lands and what gets saved. Each test
 * opens a Markdown text, moves with keys and mostly types a short mark such as “!”, whose place in
 * the saved blocks shows where the caret really was. Saved blocks are compared as lines of kind
 * and text, while focused elements are compared by their accessible names. Focus and saving may
 * lag behind a key press, so most checks poll, and a wait stands before typing where a new field
 * has to get the focus first.
 */
import { describe, expect, test } from 'vitest'
import { documentPage } from './tools/document-page'

/** Whatever a document offers can be reached and left without a mouse. */

const { click, evaluate, expectSaved, focusedName, keys, locator, open, saved, selected, type } =
  documentPage()

/**
 * Cells are named by column and row, counted from 1 below the header: “Roof” is “Name, row 1” and
 * “Lift” is “Name, row 2”. The paragraphs around the table show where the caret goes when it
 * leaves.
 */
const TABLE = `Before

| Name | Cost |
| --- | --- |
| Roof | 10 |
| Lift | 20 |

After`

describe('in a table', () => {
  test('the arrow keys go from row to row, and out at both ends', async () => {
    await open(TABLE)
    await click('Roof', 4)
    await keys('ArrowDown')
    await expect.poll(focusedName).toBe('Name, row 2')
    await keys('ArrowDown')
    await type('!')
    await keys('ArrowUp')
    await expect.poll(focusedName).toBe('Paragraph')
    await type('?')
    await expectSaved('paragraph Before?', 'table ', 'paragraph !After')
  })

  test('one goes on writing below a table that ends the document', async () => {
    await open(TABLE.replace('After', ''))
    await click('Lift', 4)
    await keys('ArrowDown')
    // There is no block below the table, so the arrow key has to make an empty one. Typing before
    // it has the focus would write into the cell of “Lift”.
    await locator('.doc-editable[data-block]:focus', { hasText: /^$/ }).waitFor()
    await type('More')
    await expectSaved('paragraph Before', 'table ', 'paragraph More')
  })

  test('a named column is filled next', async () => {
    await open(TABLE)
    await click('Cost', 4)
    // Enter goes down within the column, here from the header to the first row.
    await keys('Enter')
    await expect.poll(focusedName).toBe('Cost, row 1')
  })
})

test('an undo in a table leaves the caret there', async () => {
  await open(TABLE)
  await click('Roof', 4)
  await type('s')
  await keys('Control+z')
  await expect.poll(focusedName).toBe('Name, row 1')
  // The first Enter goes from row 1 to row 2, the second adds a row 3, as the table has only two.
  await keys('Enter', 'Enter')
  await expect.poll(focusedName).toBe('Name, row 3')
  // The undo removes row 3 together with the focused cell. The focus goes to the cell before it in
  // reading order, the last one of row 2.
  await keys('Control+z')
  await expect.poll(focusedName).toBe('Cost, row 2')
})

test('a line of a chart or of figures leads on in the text around', async () => {
  await open('Before')
  await click('Before', 6)
  await keys('Enter')
  await type('/chart')
  await keys('Enter')
  await locator('.chart-title').click()
  await keys('Control+a')
  await type('Costs')
  await keys('Enter')
  await type('/metrics')
  await keys('Enter')
  await locator('.metric-label').click()
  await keys('ArrowUp')
  await type('!')
  await locator('.metric-value').click()
  await keys('ArrowDown')
  await type('After')
  await expectSaved('paragraph Before!', 'chart ', 'metrics ', 'paragraph After')
  // The title still reads “Costs”, so nothing that was typed later went into it.
  expect(await evaluate('server.doc.tabs[0].blocks[1].title')).toBe('Costs')
})

test('a selection goes over a table, and an undo brings the caret back to it', async () => {
  await open(`One\n\n${TABLE}`)
  await click('After', 0)
  // Eight steps are enough to get from “After” across the rows of the table into “Before”.
  for (let at = 0; at < 8; at += 1) await keys('Shift+ArrowUp')
  expect(await selected()).not.toContain('New row')
  expect(await selected()).toContain('Before')
  await keys('Delete')
  // Joined into one text, because toContain on a list looks for a whole entry, and the entry of a
  // table is “table ” with a space behind it.
  await expect.poll(async () => (await saved()).join()).not.toContain('table')
  await keys('Control+z')
  await expect.poll(async () => (await saved()).join()).toContain('table')
})

test('an undo in the middle of a selection leaves the caret there, also for who writes on at once', async () => {
  await open('One\n\nTwo\n\nThree')
  await click('Three', 0)
  await type('!')
  // Pressed without a wait in between. The selection reaches from “Three” up into “Two” when the
  // undo removes the “!”, and the next sign has to land in “Two” even if it comes at once.
  await keys('Shift+ArrowUp', 'Control+z')
  await type('?')
  await expectSaved('paragraph One', 'paragraph Two?', 'paragraph Three')
})

describe('the menu of a block', () => {
  test('is reached from a list, where Tab has another meaning', async () => {
    await open('- one\n- two')
    await click('two', 3)
    await keys('Escape')
    await expect.poll(focusedName).toBe('Options for List item “two”')
    await keys('Enter')
    await locator('[role="menuitem"]', { hasText: 'Move up' }).waitFor()
    // Typing narrows the open menu to the entry, and Enter then chooses it.
    await type('Move up')
    await keys('Enter')
    await expectSaved('bullet two', 'bullet one')
  })

  test('takes a request to the agent', async () => {
    await open('One')
    await click('One', 3)
    await keys('Escape', 'Shift+Tab', 'Enter')
    await locator('[role="menuitem"]', { hasText: 'Edit with agent' }).click()
    await locator('.doc-ask input:focus').waitFor()
    await type('Shorter')
    await keys('Enter')
    expect(await evaluate('asked[0].request')).toBe('Shorter')
  })

  test('deletes it, and one writes on in the next', async () => {
    await open('One\n\nTwo\n\nThree')
    await click('Two', 3)
    await keys('Shift+Tab', 'Enter')
    await locator('[role="menuitem"]', { hasText: 'Delete' }).click()
    // After the deletion the caret stands at the start of the following block, so the mark comes
    // before “Three”.
    await locator('.doc-editable:focus', { hasText: 'Three' }).waitFor()
    await type('!')
    await expectSaved('paragraph One', 'paragraph !Three')
  })
})

test('who hears the page jumps to its headings, and learns what a list holds', async () => {
  await open('## Why they left\n\nMost told us.\n\n- too dear\n- too slow\n\nThe end')
  const heard = () => locator('.doc-blocks').ariaSnapshot()
  expect(await heard()).toContain('heading "Why they left" [level=2]')
  // match gives null when there is no item. The result is then undefined, and a poll goes on
  // instead of throwing.
  const itemsOf = async () => (await heard()).match(/listitem/g)?.length
  expect(await itemsOf()).toBe(2)
  await click('The end', 0)
  await type('- ')
  await expect.poll(itemsOf).toBe(3)
  // The paragraph that became an item joins the two above it: three items, but still a single
  // list.
  expect((await heard()).match(/- list:/g)).toHaveLength(1)
  await type('At ')
  await expectSaved(
    'heading2 Why they left',
    'paragraph Most told us.',
    'bullet too dear',
    'bullet too slow',
    'bullet At The end',
  )
})

describe('in the text', () => {
  test('the caret goes on at the edges of a block, and to both ends of the page', async () => {
    await open('One\n\nTwo\n\nThree')
    await click('Two', 3)
    await keys('ArrowRight')
    await type('a')
    // The caret stands behind the “a” in “aThree”. The first press brings it to the start of that
    // block, the second to the end of “Two”, where “b” makes “Twob”.
    await keys('ArrowLeft', 'ArrowLeft')
    await type('b')
    await keys('Control+End')
    await type('c')
    await keys('Control+Home')
    await type('d')
    await expectSaved('paragraph dOne', 'paragraph Twob', 'paragraph aThreec')
  })

  test('in Arabic the right arrow goes back, and the left one on to the next block', async () => {
    await open('One\n\nمرحبا\n\nTwo')
    await click('مرحبا', 2)
    // End puts the caret behind the fifth letter. In text that runs from right to left the right
    // arrow goes back by one, so the “?” comes before the last letter.
    await keys('End', 'ArrowRight')
    await type('?')
    await keys('End', 'ArrowLeft')
    await type('!')
    await expectSaved('paragraph One', 'paragraph مرحب?ا', 'paragraph !Two')
  })

  test('Tab leads whoever only passes through lists and tables', async () => {
    await open('One\n\n- two\n- three\n\n| A |\n|---|\n| four |\n\nEnd')
    await click('One', 1)
    // Nine stops lead from the first paragraph to the last one, handles included, so the number
    // changes with the stops of a block. Both list items stay at their level, as Tab indents only
    // for those who write there.
    await keys(...Array.from({ length: 9 }, () => 'Tab'))
    await expect.poll(focusedName).toBe('Paragraph')
    await type('!')
    await expectSaved('paragraph One', 'bullet two', 'bullet three', 'table ', 'paragraph !End')
  })

  test('Tab leads whoever comes from beside the page through its last block, too', async () => {
    await open('One\n\n```\nlet rye\n```')
    await evaluate(`{
      const beside = document.body.appendChild(document.createElement('button'))
      beside.focus()
    }`)
    // The button stands at the end of the page, so going backwards enters the document through its
    // last block. The code has to come out of this unchanged.
    await keys(...Array.from({ length: 9 }, () => 'Shift+Tab'))
    await expect.poll(focusedName).not.toBe('Code')
    expect(await evaluate('server.doc.tabs[0].blocks.at(-1).code')).toBe('let rye')
    // Who presses it means to write there.
    await locator('.doc-code textarea').click()
    await keys('Tab')
    await expect.poll(() => evaluate('server.doc.tabs[0].blocks.at(-1).code')).toContain('  ')
  })

  test('Tab leads to the next block, and back by the handles of this one', async () => {
    await open('# One\n\nTwo')
    await click('One', 1)
    await keys('Tab')
    await expect.poll(focusedName).toBe('Paragraph')
    await keys('Shift+Tab')
    await expect.poll(focusedName).toBe('Options for Paragraph “Two”')
    // One more handle lies between the options of this block and the heading above.
    await keys('Shift+Tab', 'Shift+Tab')
    await expect.poll(focusedName).toBe('Heading 1')
  })

  test('what is selected is marked and asked about by the toolbar', async () => {
    await open('One word')
    await click('One', 0)
    await keys('Control+Shift+ArrowRight')
    await locator('.format-bar').waitFor()
    await keys('Tab')
    await expect.poll(focusedName).toBe('Bold')
    await keys('Enter')
    await expectSaved('paragraph **One** word')
    // Bold has given the focus back to the text. Tab leads to Bold again, and Shift+Tab from there
    // to the button that asks the agent.
    await keys('Tab', 'Shift+Tab', 'Enter')
    await locator('.doc-ask input:focus').waitFor()
    await type('Shorter')
    await keys('Enter')
    expect(await evaluate('asked[0].quote.trim()')).toBe('One')
  })

  test('and is selected again after every field that was left with Escape', async () => {
    await open('One word')
    await click('One', 0)
    await keys('Control+Shift+ArrowRight')
    await locator('.format-bar').waitFor()
    const expectBack = async () => {
      await keys('Escape')
      await expect.poll(focusedName).toBe('Paragraph')
      // Trimmed, because selecting by word may take in the space behind it.
      expect((await selected()).trim()).toBe('One')
    }
    await keys('Control+k')
    await locator('.format-link:focus').waitFor()
    await expectBack()
    // Without the toolbar, Tab would lead on to another place in the page.
    await locator('.format-bar button').first().waitFor()
    await keys('Tab')
    await expect.poll(focusedName).toBe('Bold')
    await expectBack()
    await keys('Tab', 'Shift+Tab', 'Enter')
    await locator('.doc-ask input:focus').waitFor()
    await expectBack()
  })
})
