/*
 * Checks that an answer counts as the setup error when it is nothing else: surrounding quotes, an
 * error prefix and a trailing line break are tolerated, while a sentence around the message or a
 * paragraph after it makes it an ordinary answer.
 */
import { expect, test } from 'vitest'
import { isProviderSetupAnswer } from './agent-errors'

const LIBRARY =
  'Could not resolve authentication method. Expected one of api_key, auth_token, or credentials to be set.'

test.each([
  [true, 'Configure VEKKO_PLANNING_PROVIDER to start.'],
  [true, `"${LIBRARY}"\n`],
  [true, `TypeError: ${LIBRARY}`],
  [true, 'Could not resolve authentication method'],
  [false, `Your script stops with "${LIBRARY}" because it finds no key.`],
  [false, `${LIBRARY}\n\nThat means that your script finds no key.`],
  [false, 'Could not resolve authentication method means that no key was found.'],
  [false, 'Put this into .env:\nConfigure VEKKO_PLANNING_PROVIDER'],
  [false, ''],
])('is the whole answer the error? %s: %s', (isError, answer) => {
  expect(isProviderSetupAnswer(answer)).toBe(isError)
})
