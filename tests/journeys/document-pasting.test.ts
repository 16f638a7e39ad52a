/*
 * Pastes HTML and plain text into a document and checks the blocks that are saved, then does the
 * same for code blocks that are typed, undone or changed from elsewhere. Most tests start from an
 * empty page, whose empty area has to be clicked before there is a block to paste into. Expected
 * lines give the kind of a block, its depth if it is nested, and its text as Markdown. The tests
 * for code read the block straight from the server's document.
 */
import { describe, expect, test } from 'vitest'
import { documentPage } from './tools/document-page'

/** What comes into a document from elsewhere, and code in it. */

const { click, evaluate, expectSaved, keys, locator, open, paste, saved, type } = documentPage()

describe('pasting', () => {
  // Each row holds a name, the HTML and the expected blocks. The plain text is the same for all
  // rows, so “first line” in a row with HTML would mean that the HTML was passed over. Only the
  // last row, without HTML, may use it.
  test.each<[string, string, readonly string[]]>([
    [
      'a web page',
      `<h2 style="color:red">Why</h2><p>Most <b>left</b>, see <a href="https://x.org/a" onclick="alert(1)">notes</a>.</p>
       <ul><li>one</li><li>two<ol><li>deep</li></ol></li></ul><script>alert(1)</script><blockquote>Said</blockquote>`,
      [
        'heading2 Why',
        'paragraph Most **left**, see [notes](https://x.org/a).',
        'bullet one',
        'bullet two',
        'numbered1 deep',
        'quote Said',
      ],
    ],
    [
      'a word processor',
      `<html><body><!--StartFragment--><p class=MsoNormal><b>Plan</b><o:p></o:p></p>
       <p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>·<span>&nbsp;</span></span>first</p>
       <p class=MsoListParagraph style='mso-list:l0 level2 lfo1'><span style='mso-list:Ignore'>o<span>&nbsp;</span></span>nested</p><!--EndFragment--></body></html>`,
      ['paragraph **Plan**', 'bullet first', 'bullet1 nested'],
    ],
    [
      'an online document',
      `<b style="font-weight:normal" id="docs-internal-guid-1"><p><span style="font-weight:400">plain </span><span style="font-weight:700">bold</span></p><p><span style="font-style:italic">slanted</span></p></b>`,
      ['paragraph plain **bold**', 'paragraph *slanted*'],
    ],
    ['plain text', '', ['paragraph first line', 'paragraph second line']],
  ])('%s', async (_name, html, lines) => {
    await open('')
    await locator('.doc-empty-area').click()
    await paste(html, 'first line\n\nsecond line')
    await expectSaved(...lines)
  })

  test('names and paths keep their signs, and a copied answer its marks', async () => {
    await open('')
    await locator('.doc-empty-area').click()
    await paste(
      '',
      String.raw`It costs \$20, _so_ wait.

- src/__init__.py
- C:\Users\me\.ssh`,
    )
    // Saved text is Markdown, so signs that are meant literally get a backslash, and each
    // backslash of the path is doubled. “_so_” was a mark and becomes “*so*”, while the
    // underscores of “__init__” stay signs.
    await expectSaved(
      'paragraph It costs $20, *so* wait.',
      String.raw`bullet src/\_\_init\_\_.py`,
      String.raw`bullet C:\\Users\\me\\.ssh`,
    )
    // The added backslashes exist only in the saved text. The page shows the path as it was
    // pasted.
    expect(await evaluate("document.querySelector('.doc-page').innerText")).toContain(
      String.raw`C:\Users\me\.ssh`,
    )
  })

  test('one writes on behind what was pasted', async () => {
    await open('')
    await locator('.doc-empty-area').click()
    await paste('', 'first line\n\nsecond line')
    await locator('.doc-editable:focus', { hasText: 'second line' }).waitFor()
    await type(' goes on')
    await expectSaved('paragraph first line', 'paragraph second line goes on')
    // The first undo takes back only the typed words, the second the whole paste, which leaves one
    // empty block with the focus.
    await keys('Control+z')
    await expectSaved('paragraph first line', 'paragraph second line')
    await keys('Control+z')
    await locator('.doc-editable[data-block]:focus', { hasText: /^$/ }).waitFor()
    await type('Another text')
    await expectSaved('paragraph Another text')
  })

  test('a few words go into the line with their marks, and a spreadsheet becomes a table', async () => {
    await open('Price')
    await click('Price', 5)
    await type(': ')
    // A piece without blocks of its own goes in at the caret. Its italics are kept, its font size
    // is dropped.
    await paste('<span style="font-size:30px">up <i>fast</i></span>', 'up fast')
    await expectSaved('paragraph Price: up *fast*')
    await paste(
      '<table><tr><td>Plan</td><td>Left</td></tr><tr><td>Team</td><td>31</td></tr></table>',
    )
    // The table brings an empty paragraph below it. Without this wait the next words could go
    // elsewhere.
    await locator('.doc-editable[data-block]:focus', { hasText: /^$/ }).waitFor()
    await type('So much.')
    await expectSaved('paragraph Price: up *fast*', 'table ', 'paragraph So much.')
  })

  test('code keeps its lines', async () => {
    await open('')
    await locator('.doc-empty-area').click()
    await type('x')
    const html =
      '<div style="font-family: monospace; white-space: pre;"><span style="color:blue">a</span> = 1</div>'
    await paste(html, 'a = 1')
    // The coloured pieces join into one text with their spaces, right behind the “x”.
    await expectSaved('paragraph xa = 1')
  })
})

test('the arrow keys lead into code and out of it', async () => {
  await open('Before')
  await click('Before', 6)
  await keys('Enter')
  await type('```')
  // The third sign turns the paragraph into a code field without Enter. Typing has to wait until
  // that field has the focus.
  await locator('textarea:focus').waitFor()
  await type('a\nb')
  // The caret is in the second line of the code. The first press leads to the line “a”, the second
  // out to the end of “Before”.
  await keys('ArrowUp', 'ArrowUp')
  await type('!')
  await keys('ArrowDown')
  await locator('.doc-editable:focus').waitFor()
  await type('After')
  await expectSaved('paragraph Before!', 'code ', 'paragraph After')
})

describe('code', () => {
  const code = () => evaluate<string>('server.doc.tabs[0].blocks[0].code')

  test('is saved while it is written', async () => {
    await open('```\na\n```')
    await locator('textarea').click()
    await keys('Control+End')
    await type('b\nc')
    await expect.poll(code).toBe('ab\nc')
    await keys('Control+z')
    // One undo takes back everything typed since the click, and the caret stays in the field.
    await expect.poll(code).toBe('a')
    await locator('textarea:focus').waitFor()
  })

  test('that another changed is not written over by who only reads it', async () => {
    await open('```\na\n```\n\nText')
    await locator('textarea').click()
    // The change comes from the agent while the field has the focus but nothing was typed in it.
    await evaluate(`server.change([{ op: 'update', id: server.doc.tabs[0].blocks[0].id,
      set: { code: 'b' } }], 'agent')`)
    await expect.poll(() => locator('textarea').inputValue()).toBe('b')
    await click('Text')
    await type('!')
    // Leaving the field would be the moment to write back the old “a”. Once this later edit is
    // saved, such a write should have shown too, so the code is compared only now.
    await expect.poll(async () => (await saved()).join()).toContain('!')
    expect(await code()).toBe('b')
  })
})
