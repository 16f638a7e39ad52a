import { expect, it } from 'vitest'
import { lookIn } from './looks'

const WITH_SPACES = /\s+/

/** On Windows only Git's own count: a file of the project's could have such a name. */
const onlyGit = process.platform === 'win32'

it.skipIf(onlyGit).each([
  ['ls -la src', 'src'],
  ['sed -n "1,40p;60p" a.js', 'a.js'],
  ['grep -rnA 3 "(/api|/v2)" src lib', 'src lib'],
  ['grep -n -- total a.js', 'a.js'],
  ['find src -name "*.ts" -not -path "./lib/*" -type f', 'src'],
  ['tail -n +5 a.log', '+5 a.log'],
  ['cat a.js | grep -n "a|b;" && ls src', 'a.js src'],
])('%j reads %j', (line, places) => expect(lookIn(line)?.places).toEqual(places.split(WITH_SPACES)))

it.each([
  'sed -n w/tmp/x a.js',
  'sed -n 1e a.js',
  'sed -n 1,2p a.js -i',
  'sed -n "1,2p;w x" a.js',
  'find . -delete',
  'find . -- -delete',
  'find . -name *',
  'find . -exec rm a {} +',
  'find . -fprint a',
  'find -L . -name id_rsa',
  'grep -R key .',
  'grep -f /etc/passwd a.js',
  'grep key* a.js',
  'grep -- -n /etc/passwd',
  'wc --files0-from=a',
  'ls > a',
  'ls $(rm a)',
  'cat a.js; rm a.js',
  'cat a.js & rm a.js',
  'cat a.js | sh',
  'cat a.js | grep a | tee b.js',
  'ls && cd .. && ls',
  'ls & ls',
  'ls; ls',
  'ls || ls',
  'ls |& ls',
  'ls "a | ls',
  'cat "$(rm a)"',
  'tail -f a.log',
  'git grep -O./x.sh total',
  'git grep --open-files-in-pager=./x.sh total',
  'git log --output=a.js',
  'git log --show-signature',
  'git log "--format=%+G?"',
  'git log --pretty=mine',
  'git diff --ext-diff',
  'git diff --textconv',
  'git diff --no-index /etc/passwd a.js',
  'git -c core.fsmonitor=./x.sh status',
  'git -C /home/ann status',
  'git branch new',
  'git branch --show-current new',
  'git lg',
  './ls',
  'X=1 ls',
])('%j does not only look', (line) => expect(lookIn(line)).toBeNull())

it('has Git run nothing that a repository names', () => {
  const line = lookIn('git --no-pager log -p "a b"')?.line
  expect(line).toMatch(/^git -c core\.fsmonitor= .* log --no-ext-diff --no-textconv -p "a b"$/)
})
