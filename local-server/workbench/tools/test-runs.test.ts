import { expect, it } from 'vitest'
import { isTested, runsOwnTests, tellsOfTests } from './test-runs'

it.each([
  ['npm test', true],
  ['cd packages/shop && CI=1 npx vitest run 2>&1 | tail -20', true],
  ['(cd shop && make check)', true],
  ['go test ./...', true],
  ['npm test; echo "exit: $?"', false],
  ['npm test || true', false],
  ['cat shop.test.ts', false],
  ["cat > shop.test.ts <<'END'\ntest('opens', () => {})\nEND", false],
  ['git commit -m "Add a test"', false],
  ['test -f package.json && npm run build', false],
])('%j tells of the tests: %s', (line, tells) => expect(tellsOfTests(line, [])).toBe(tells))

it('the project’s own tests are known in any of its folders', () => {
  expect(runsOwnTests('cd shop && npm test -- --bail', ['npm test'])).toBe(true)
  expect(runsOwnTests('npm run testing', ['npm test'])).toBe(false)
})

it('no test fails for what a project tells people of itself', () => {
  const told = ['CHANGELOG.md', 'shop/README.de.md', 'LICENSE', 'docs/ways/pay.rst', 'TODO.md']
  const tested = ['src/history.ts', 'src/prompts/greeting.md', 'requirements.txt', 'a.js']
  expect([...told, ...tested].filter(isTested)).toEqual(tested)
})
