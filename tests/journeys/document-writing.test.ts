/*
 * Writes in a document page by keys, pointer, phone input and input method, and compares what its
 * server then holds. Each test opens its own document from Markdown, puts the caret or a selection
 * somewhere by a word and an offset, writes, and reads the blocks back as lines of kind and text,
 * where a table or a divider has no text. Changes by others and delayed or refused answers are
 * brought about through the server object in the page, so what arrives late or from elsewhere
 * meets what is being typed.
 */
import { describe, expect, test } from 'vitest'
import { documentPage } from './tools/document-page'

/** Writing in a document, by key and by pointer, where carets and selections are real. */

const {
  agentWrites,
  click,
  compose,
  drag,
  evaluate,
  expectSaved,
  keys,
  locator,
  open,
  openMenu,
  phoneKey,
  saved,
  selected,
  take,
  type,
} = documentPage()

test('a phone that names none of its keys divides and joins blocks with them', async () => {
  await open('## Rooftop\n\n| Name |\n| --- |\n| Lift |')
  await click('Rooftop', 4)
  await phoneKey('insertNewline')
  await expectSaved('heading2 Roof', 'paragraph top', 'table ')
  await type('on ')
  // From the start of "on top", the first deletion joins the two blocks to "Roofon top". The caret
  // then stands at the seam, so the second one takes the "f".
  await keys('Home')
  await phoneKey('deleteBackward')
  await expectSaved('heading2 Roofon top', 'table ')
  await phoneKey('deleteBackward')
  await expectSaved('heading2 Rooon top', 'table ')
  // Enter at the end of the last row adds a row. The heading row is not counted, so "Lift" is in
  // row 1 and the new cell in row 2.
  await click('Lift', 4)
  await phoneKey('insertNewline')
  await locator('.doc-editable:focus[aria-label="Name, row 2"]').waitFor()
})

test('a page is written without taking the hands off the keys', async () => {
  await open('')
  await locator('.doc-empty-area').click()
  await type('Findings')
  await keys('Enter')
  await type('- one')
  await keys('Enter', 'Tab')
  await type('two')
  // Enter makes another indented bullet, Shift+Tab brings it back to the margin, and Enter in the
  // empty bullet ends the list, so that the next signs can start a heading.
  await keys('Enter', 'Shift+Tab', 'Enter')
  await type('## Why')
  await keys('Enter')
  // The third dash is enough to make the divider; no Enter follows, and the next words already go
  // into a new paragraph.
  await type('---')
  await type('Most ')
  await keys('Control+b')
  await type('left')
  await keys('Control+b')
  await type(' early')
  await expectSaved(
    'paragraph Findings',
    'bullet one',
    'bullet1 two',
    'heading2 Why',
    'divider ',
    'paragraph Most **left** early',
  )
  // The way up passes over the divider into the heading. Backspace at its start takes away the
  // heading and does not join it with the block before.
  await keys('ArrowUp', 'Home')
  await type('Reasons: ')
  await keys('Home', 'Backspace')
  await expect.poll(saved).toContain('paragraph Reasons: Why')
})

test('marks can be typed as in plain text', async () => {
  await open('One')
  await click('One', 3)
  // A closing sign turns the words before it into a mark. Signs between digits or beside spaces
  // stay signs, and are saved with a backslash so that they do not become marks when read again.
  await type(' **big** and *two* `x*y*z`, ~~not~~ 5*3*2 or * this * but **so**')
  await keys('Enter')
  await type('Two **b** ')
  const marked =
    'paragraph One **big** and *two* `x*y*z`, ~~not~~ 5\\*3\\*2 or \\* this \\* but **so**'
  await expectSaved(marked, 'paragraph Two **b** ')
  // The first undo takes back only the marking and leaves the signs as they were typed. Typing on
  // afterwards must not mark the word again.
  await keys('Control+z')
  await expectSaved(marked, String.raw`paragraph Two \*\*b\*\* `)
  await type('c')
  await expectSaved(marked, String.raw`paragraph Two \*\*b\*\* c`)
})

describe('splitting and joining', () => {
  test('bold text stays bold on both sides, and becomes one again', async () => {
    await open('a **bold word** b')
    // Offset 5 is behind the space in "bold word". That space is saved outside the stars, as a
    // mark cannot end in a space, but it has to be bold again after joining.
    await click('bold', 5)
    await keys('Enter')
    await expectSaved('paragraph a **bold** ', 'paragraph **word** b')
    await keys('Backspace')
    await expectSaved('paragraph a **bold word** b')
    // A typed bar shows in the saved text where the caret stands, here at the seam. Other tests
    // below use it in the same way.
    await type('|')
    await expectSaved('paragraph a **bold |word** b')
  })

  test('what was selected gives way to the line break', async () => {
    await open('one two three')
    await drag(['one', 4], ['three', 0])
    await keys('Enter')
    await expectSaved('paragraph one ', 'paragraph three')
  })
})

/** Until it is let go, the server answers nobody. */
const HOLD = 'void (server.isReady = new Promise((done) => (server.letGo = done)))'

describe('an undo takes back a step as people think of it', () => {
  test('some words, where somebody types on without a pause', async () => {
    await open('One')
    await click('One', 3)
    const typed = ' and on'.repeat(20)
    await type(typed, 30)
    await keys('Control+z')
    // The undo has to take something, so the 140 characters are no longer whole, but not
    // everything: at least three of the twenty repeats stay.
    await expect.poll(async () => (await saved()).join()).not.toContain(typed)
    expect((await saved()).join()).toContain(' and on'.repeat(3))
  })

  test('and leaves the caret where the text changed', async () => {
    await open('One two')
    await click('One', 3)
    await type(' and')
    await keys('Control+z')
    await expectSaved('paragraph One two')
    await type('|')
    // The undo takes only the line break. The caret is back behind the first bar, so the second
    // one lands right beside it.
    await keys('Enter', 'Control+z')
    await expectSaved('paragraph One| two')
    await type('|')
    await expectSaved('paragraph One|| two')
  })

  test('while one goes on elsewhere, and stays there', async () => {
    await open('One\n\nTwo')
    await click('One', 3)
    await type('!')
    await expectSaved('paragraph One!', 'paragraph Two')
    // The undo is now on its way without an answer while the caret moves to the other block. When
    // the answer changes "One!", the caret must not follow it, so " on" still ends up behind "
    // and".
    await evaluate(HOLD)
    await keys('Control+z')
    await click('Two', 3)
    await type(' and')
    await evaluate('server.letGo()')
    await expect.poll(async () => (await saved())[0]).toBe('paragraph One')
    await type(' on')
    await expectSaved('paragraph One', 'paragraph Two and on')
  })

  test('before what is typed while it is on its way', async () => {
    await open('One two')
    await click('One', 3)
    await type(' and')
    await expectSaved('paragraph One and two')
    // The first undo is held back while writing goes on over two line breaks. The second undo may
    // take only the "d", as the newest step, and "e" goes in its place. After the release " and"
    // is gone as well, which leaves "Onea", "bc" and "e two".
    await evaluate(HOLD)
    await keys('Control+z')
    await type('a')
    await keys('Enter')
    await type('bc')
    await keys('Enter')
    await type('d')
    await keys('Control+z')
    await type('e')
    await evaluate('server.letGo()')
    await expectSaved('paragraph Onea', 'paragraph bc', 'paragraph e two')
  })

  test('a line break without the words before it', async () => {
    await open('One')
    await click('One', 3)
    await type(' two')
    await keys('Enter', 'Control+z')
    await expectSaved('paragraph One two')
  })
})

describe('a selection over several blocks', () => {
  const text = 'Alpha one\n\nBeta **two**\n\n- Gamma three\n\nDelta'

  test('is drawn with the pointer, and typed over', async () => {
    await open(text)
    // From behind "Alpha " to behind "Gamma". What is typed joins the two remains in the first
    // block, which keeps its kind: "Alpha ", "new" and " three" become one paragraph, and the
    // bullet is gone.
    await drag(['Alpha', 6], ['Gamma', 5])
    expect(await selected()).toBe('one\nBeta two\nGamma')
    await type('new')
    await expectSaved('paragraph Alpha new three', 'paragraph Delta')
  })

  test('stays under the menu that is opened for it', async () => {
    await open(text)
    await drag(['Alpha', 6], ['Gamma', 5])
    // The menu is opened on a word inside the selection, where a click could otherwise set the
    // caret and drop it.
    await openMenu('Beta', 2)
    expect(await selected()).toBe('one\nBeta two\nGamma')
    await type('new')
    await expectSaved('paragraph Alpha new three', 'paragraph Delta')
  })

  test('grows with Shift, and is deleted', async () => {
    await open(text)
    await click('Beta', 4)
    // The selection runs from behind "Beta" to the same place in "Delta", so "Beta" and the last
    // "a" are left and make "Betaa".
    await keys('Shift+ArrowDown', 'Shift+ArrowDown', 'Delete')
    await expectSaved('paragraph Alpha one', 'paragraph Betaa')
    await keys('Control+z')
    await expect.poll(async () => (await saved()).length).toBe(4)
  })

  test('is copied with its kinds and marks, and pasted as new blocks', async () => {
    await open(text)
    await click('Beta')
    // The first Control+a stays within the block and the second takes the whole document. The
    // paste goes into the empty paragraph that Enter made, and uses it up: eight blocks are
    // expected, not nine.
    await keys('Control+a', 'Control+a', 'Control+c', 'ArrowRight', 'Enter', 'Control+v')
    const lines = [
      'paragraph Alpha one',
      'paragraph Beta **two**',
      'bullet Gamma three',
      'paragraph Delta',
    ]
    await expectSaved(...lines, ...lines)
  })

  test('goes in where the caret stands, between the words and between the lines', async () => {
    await open('One\n\n- two\n- three four\n- five')
    await click('five', 0)
    // Selects backwards over both of the last bullets. Cutting them leaves one empty bullet, in
    // which the caret stands.
    await keys('End', 'Shift+ArrowUp', 'Shift+Home', 'Control+x')
    await expectSaved('paragraph One', 'bullet two', 'bullet ')
    // Of the two lines cut, the first becomes a bullet of its own and the last joins the text
    // behind the caret, with the caret at the seam: "five|two".
    await click('two', 0)
    await keys('Control+v')
    await type('|')
    await expectSaved('paragraph One', 'bullet three four', 'bullet five|two', 'bullet ')
    // In the middle of a word the first line joins what stands before the caret. The block there
    // is a paragraph, so neither pasted line stays a bullet.
    await click('One', 1)
    await keys('Control+v')
    await type('|')
    await expectSaved(
      'paragraph Othree four',
      'paragraph five|ne',
      'bullet three four',
      'bullet five|two',
      'bullet ',
    )
  })

  test('gives way to what an input method composes', async () => {
    await open(text)
    await drag(['Alpha', 6], ['Gamma', 6])
    // Each call replaces the composition so far, and take puts the final word in its place. The
    // selected text has to give way once, at the first of them.
    await compose('に')
    await compose('にほん')
    await take('日本')
    await type('!')
    await expectSaved('paragraph Alpha 日本!three', 'paragraph Delta')
  })
})

describe('while another writes in the same paragraph', () => {
  test('both texts stay, and the caret where it was', async () => {
    await open('The price rose.')
    await click('rose', 4)
    await type(' fast')
    // The new text knows nothing of " fast". Both have to be merged, and the caret has to stay
    // behind "fast" for "er" to complete the word.
    await agentWrites(0, 'In June, the price rose.')
    await type('er')
    await expectSaved('paragraph In June, the price rose faster.')
  })

  test('also between two changes, and what is selected gives way to the next word', async () => {
    const theirs = 'In June, the price rose. It went up again.'
    await open('The price rose. It fell.')
    await click('rose', 4)
    await type(' fast')
    // This time the text changes on both sides of the caret: the beginning is new, and so is the
    // sentence after it.
    await agentWrites(0, theirs)
    await type('er')
    await expectSaved(`paragraph ${theirs.replace('rose', 'rose faster')}`)

    await open('| Name |\n| --- |\n| The price rose. It fell. |')
    await drag(['price', 0], ['price', 5])
    // Writes the same text into each cell of the table, past the selection that is open in one of
    // them.
    await evaluate(`server.change([{ op: 'update', id: server.doc.tabs[0].blocks[0].id, set: {
      rows: server.doc.tabs[0].blocks[0].rows.map((row) => ({ ...row,
        cells: Object.fromEntries(Object.keys(row.cells).map((id) => [id, '${theirs}'])) })) } }], 'agent')`)
    // Without this wait the word could be typed before the change is on the page, and the test
    // would not meet the case it is for.
    await locator('td', { hasText: 'In June' }).waitFor()
    await type('cost')
    const cell = `Object.values(server.doc.tabs[0].blocks[0].rows[0].cells)[0]`
    await expect.poll(() => evaluate(cell)).toBe(theirs.replace('price', 'cost'))
  })

  test('a composition goes on undisturbed', async () => {
    await open('価格')
    await click('価格', 2)
    await compose('が')
    // The characters put in before the word move the composition along. It must neither end nor be
    // doubled when the next step replaces it.
    await agentWrites(0, '新しい価格')
    await compose('があ')
    await take('が上がる')
    await expectSaved('paragraph 新しい価格が上がる')
  })

  test('both write in the same listing, and the caret stays', async () => {
    const code = () => evaluate<string>('server.doc.tabs[0].blocks[0].code')
    const otherWrites = (text: string) =>
      evaluate(`server.change([{ op: 'update', id: server.doc.tabs[0].blocks[0].id,
        set: { code: ${JSON.stringify(text)} } }], 'agent')`)
    await open('```\none\ntwo\n```')
    await locator('.doc-code textarea').click()
    await keys('Control+Home')
    await type('A')
    // The other writer sends the whole listing without the "A", and later without the composed
    // text. Both have to survive, as only the added lines count as the change.
    await otherWrites('one\ntwo\nthree')
    await compose('に')
    await otherWrites('one\ntwo\nthree\nfour')
    await take('日本')
    await type('B')
    await expect.poll(code).toBe('A日本Bone\ntwo\nthree\nfour')
  })

  test('whoever composes without a pause finds each word behind the last one', async () => {
    await open('価格')
    await click('価格', 2)
    const words = Array.from({ length: 30 }, (_, at) => `${at}、`)
    for (const word of words) {
      await compose(word.charAt(0))
      // A real pause of 90 milliseconds within each composition, so that saving and its answers
      // can fall between the steps of a word.
      await evaluate('new Promise((done) => setTimeout(done, 90))')
      await take(word)
    }
    await expectSaved(`paragraph 価格${words.join('')}`)
  })

  test('what is typed survives that its paragraph is replaced', async () => {
    await open('The price rose.')
    await click('rose', 4)
    await type(' by half')
    await evaluate(`server.change([{ op: 'replace', target: server.doc.tabs[0].blocks[0].id,
      markdown: '# Prices\\n\\nThey went up.' }], 'agent')`)
    // Only the words are asked for, not their place, since the paragraph they were typed in is
    // gone.
    await expect.poll(async () => (await saved()).join()).toContain('by half')
  })
})

test('who writes with an input method finds blocks by name, and marks words by signs', async () => {
  await open('One')
  await click('One', 3)
  await type(' **')
  await compose('ふ')
  await take('太字')
  await type('**')
  await compose('で')
  await take('です。')
  await keys('Enter')
  // The slash opens the choice of blocks. The name typed by composition has to narrow it as plain
  // keys would, so that Enter makes a quote.
  await type('/')
  await compose('q')
  await take('quote')
  await keys('Enter')
  await type('!')
  await expectSaved('paragraph One **太字**です。', 'quote !')
})

test('what is written after several blocks were selected always appears', async () => {
  // For each key, the line that must be there afterwards. The typed word shows where the caret
  // went as the selection over the table was given up.
  const wanted = {
    'Control+Home': 'paragraph hereOne line',
    'Control+End': 'paragraph Two lineshere',
    PageDown: 'paragraph Two lineshere',
    ArrowUp: 'paragraph hereOne line',
  }
  for (const [key, line] of Object.entries(wanted)) {
    await open('One line\n\n| A |\n| --- |\n| cell |\n\nTwo lines')
    await drag(['One', 2], ['Two', 3])
    await keys(key)
    await type('here')
    await expect.poll(saved, { message: key }).toContain(line)
  }
  // Half a table is not written over.
  await open('One line\n\n| A |\n| --- |\n| cell |')
  await drag(['One', 3], ['cell', 2])
  await type(' here')
  await expectSaved('paragraph One here', 'table ')
})

test('a word that is dragged leaves the looks of its old place behind', async () => {
  await open('# Big words\n\nAlpha *beta*')
  await click('words', 1)
  await click('words', 1, 2)
  // The word is already selected by the clicks, so this drag carries it along and draws no new
  // selection.
  await drag(['words', 2], ['Alpha', 0])
  await expectSaved('heading1 Big ', 'paragraph wordsAlpha *beta*')
  // Browsers may keep the look of dragged text as inline styles, here the size of a heading. None
  // may be left in the paragraph.
  expect(await locator('.doc-text--paragraph [style]').count()).toBe(0)
})

test('a refused change is tried again, and what was typed since is kept', async () => {
  await open('One')
  await evaluate('server.refusal = 503')
  await click('One', 3)
  await type(' two')
  // Waits until the refusal has reached the page, so that the next words are typed with an unsaved
  // change pending. Nothing but the end of the refusals is needed for both to be saved.
  await expect.poll(() => locator('.doc-state').textContent()).toBe('Not saved yet')
  await type(' three')
  await evaluate('server.refusal = 0')
  await expectSaved('paragraph One two three')
})

const scrollTo = (top: number) =>
  evaluate(`document.querySelector('.doc-scroll').scrollTo(0, ${top})`)

describe('in a document of 2,000 blocks', () => {
  const lines = Array.from({ length: 2000 }, (_, at) => `Line ${at}.`)
  // A negative number counts from the end, so -1 is the last block.
  const line = async (at: number) => (await saved()).at(at)

  test('one writes at both ends, and what is far away is not drawn', async () => {
    await open(lines.join('\n\n'))
    await click('Line 3.', 7)
    await keys('Control+End')
    await type(' The end')
    // The block with the caret is now far out of view. The next key still has to reach it, and not
    // a block near the top.
    await scrollTo(0)
    await expect.poll(() => line(-1)).toBe('paragraph Line 1999. The end')
    await type('!')
    await expect.poll(() => line(-1)).toBe('paragraph Line 1999. The end!')
    await keys('Control+Home')
    await type('> ')
    await expect.poll(() => line(0)).toBe('quote Line 0.')
    // The bound is well under the 2,000 blocks, so it fails as soon as all of them are drawn.
    expect(await locator('.doc-editable').count()).toBeLessThan(300)
  })

  test('what the browser finds is there to be written over', async () => {
    await open([...lines, '| Name |\n| --- |\n| A far row |'].join('\n\n'))
    expect(await evaluate(`find('A far row')`)).toBe(true)
    // The third argument searches backwards, which is needed because the search before this one
    // ended in the table behind all the lines.
    expect(await evaluate(`find('Line 1200.', false, true)`)).toBe(true)
    await locator('.doc-editable', { hasText: 'Line 1200.' }).waitFor()
    expect(await selected()).toBe('Line 1200.')
  })

  test('all of it is selected, written over and brought back', async () => {
    await open(lines.join('\n\n'))
    await click('Line 3.', 7)
    await keys('Control+a', 'Control+a')
    expect(await selected()).toContain('Line 1500.')
    await type('x')
    await expectSaved('paragraph x')
    await keys('Control+z')
    await expect.poll(async () => (await saved()).length).toBe(2000)
  })
})

test('a long table is filled from row to row, drawn or not', async () => {
  const rows = Array.from({ length: 1000 }, (_, at) => `| Item ${at}. | ${at} |`)
  await open(['| Name | Cost |', '| --- | --- |', ...rows].join('\n'))
  const cells = (row: number) =>
    evaluate<readonly string[]>(`Object.values(server.doc.tabs[0].blocks[0].rows[${row}].cells)`)
  // Row 549 has to be brought near the view before it can be clicked: 550 rows at 33 pixels are
  // 18,150 pixels down.
  await scrollTo(550 * 33)
  await locator('.doc-editable', { hasText: 'Item 549.' }).click()
  await keys('End')
  await type('a')
  await keys('Enter')
  await type('b')
  // Back at the top, the rows being written are out of view. Enter still has to go on from row 550
  // to the end of the same column in row 551.
  await scrollTo(0)
  await keys('Enter')
  await type('c')
  await expect.poll(() => cells(549)).toEqual(['Item 549.a', '549'])
  await expect.poll(() => cells(550)).toEqual(['Item 550.b', '550'])
  await expect.poll(() => cells(551)).toEqual(['Item 551.c', '551'])
  // The thousand rows have two cells each, so far fewer than a third of them may be drawn.
  expect(await locator('.doc-table .doc-editable').count()).toBeLessThan(600)
})
