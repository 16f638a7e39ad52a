import { expect, it } from 'vitest'
import { canBeAllowed, placesNamedBy, takeWords, withoutCut, wordsBeyond } from './leave'

it.each([
  ['npm test', 'npm test a.test.js', ['a.test.js']],
  ['npm test -- --watch a.js', 'npm test -- --watch b.js', ['b.js']],
  ['git log --oneline -8', 'git log', []],
  ['git commit -m "One thing"', 'git commit -m "Another thing"', ['"Another thing"']],
  ['npm run build', 'npm run build', []],
  ['npm run build', 'npm run deploy', null],
  ['npm test', 'npm test -- --reporter=./x.js', null],
  ['git grep TODO', 'git grep --open-files-in-pager=./x.sh TODO', null],
  ['git grep TODO', 'git grep "-O./x.sh" TODO', null],
  ['git push --dry-run', 'git push', null],
  ['prettier src --check', 'prettier src', null],
  // Every word of these counts.
  ['rm tmp.txt', 'rm tmp.txt notes.txt', null],
  ['find . -name notes', 'find . /home/me -delete', null],
  ['timeout 60 npm test', 'timeout 60 rm notes.txt', null],
  ['npx sh a.sh', 'npx sh b.sh', null],
  ['uv run python a.py', 'uv run python b.py', null],
  ['X=1 make test', 'X=1 make all', null],
  ['git config user.name', 'git config user.name Agent', null],
  ['npm install', 'npm install left-pad', null],
  ['make test', 'make test publish', null],
  ['git branch -D old', 'git branch -D other', null],
  ['sqlite3 shop.db "select 1"', 'sqlite3 shop.db "drop table t"', null],
  ['sqlite3 shop.db "select 1"', 'sqlite3 shop.db ".shell rm a"', null],
  ['psql -c "select 1" shop', 'psql -c "drop table t" shop', null],
  ['rails runner User.count', 'rails runner User.delete_all', null],
  ['black --check src', 'black src # --check', null],
  ['git commit -m "One thing"', 'git commit -m "Another thing" --no-verify', null],
  // What is started by another program does what its own words say.
  ['npx vitest run', 'npx vitest run a.test.ts', ['a.test.ts']],
  ['npx prisma migrate status', 'npx prisma migrate reset', null],
  ['bundle exec rails test', 'bundle exec rails db:drop', null],
  ['python manage.py test', 'python manage.py flush', null],
  ['npm run lint', 'npm run lint src', ['src']],
  ['npm test', 'npm test -- -t "adds taxes"', ['--', '-t', '"adds taxes"']],
  // A package manager may hand this to a second shell, without its quotes.
  ['npm test', "npm test '$(rm a)'", null],
  ['git rebase main --exec ./a.sh', 'git rebase main --exec ./b.sh', null],
])('after %j, %j brings %j', (allowed, line, beyond) => {
  expect(wordsBeyond(allowed, line)).toEqual(beyond)
  expect(wordsBeyond(allowed, allowed)).toEqual([])
})

it.each([
  'npm test; rm -rf /',
  'npm test $(rm x)',
  'npm test\nrm x',
  'npm test > ~/.profile',
  "a'",
])('%j can’t be allowed for a whole task', (line) => {
  expect(canBeAllowed(line)).toBe(false)
  expect(wordsBeyond('npm test', line)).toBeNull()
})

it.each([
  ['vitest run', true],
  ['tsc && cross-env CI=1 jest', true],
  ['node test.js', true],
  ['npm run test:unit', true],
  // Their next word is another thing to do.
  ['make test', false],
  ['turbo run test', false],
  ['npm run all', false],
])('the script %j can take the name of a file: %j', (text, canTake) =>
  expect(takeWords([{ name: 'test', text }])).toBe(canTake),
)

it('what only shortens the output is no other command', () => {
  expect(withoutCut('npm test 2>&1 | tail -n 20')).toBe('npm test')
  expect(canBeAllowed(withoutCut('npm test | tail -f /etc/passwd'))).toBe(false)
})

it.each([
  ['src/a.js', ['src/a.js']],
  ['HEAD:src/a.js', ['HEAD', 'src/a.js']],
  ['a.test.ts::name', ['a.test.ts', 'name']],
  ['"of=/etc/passwd"', ['of', '/etc/passwd']],
  ['link/../notes', null],
  ['~/notes', null],
  ['*/notes', null],
  ['ann@example.org:notes', null],
])('%j names %j', (word, places) => expect(placesNamedBy(word)).toEqual(places))
