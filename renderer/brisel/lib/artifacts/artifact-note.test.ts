/*
 * Writes notes onto messages and reads them back, then checks messages that must give null.
 */
import { expect, test } from 'vitest'
import { inlineArtifactSubmission, parseArtifactNote, withArtifactNote } from './artifact-note'

const artifact = { slug: 'dough' }

test('a message says which artifact it is about, and the chat can tell', () => {
  // The fence inside the note must not end the block: JSON escapes the line break after it, so the
  // value stays on one line.
  const data = { flour: 500, note: '```\nno end' }
  expect(parseArtifactNote(inlineArtifactSubmission(artifact, ' ', data))).toEqual({
    text: 'Submitted from the inline artifact.',
    slug: 'dough',
    json: JSON.stringify(data, null, 2),
  })
  expect(parseArtifactNote(withArtifactNote(artifact, 'Make it\n\nblue'))).toEqual({
    text: 'Make it\n\nblue',
    slug: 'dough',
    json: '',
  })
  expect(withArtifactNote({}, 'Make it blue')).toBe('Make it blue')
})

// In turn: no note, no text before it, text after it, and broken JSON.
test.each([
  'no note',
  '(About the artifact `a`.)',
  'a\n\n(About the artifact `a`.) and more',
  'a\n\n(About the artifact `a`.)\n\n```json\n{no\n```',
])('%j is about none', (message) => expect(parseArtifactNote(message)).toBeNull())
