import { expect, it } from 'vitest'
import { takenFromPerson } from './persons-git'

it.each([
  'git stash',
  'git stash -u && npm test; git stash pop',
  'cd shop && git --no-pager -C . stash drop',
  'if ! git stash push; then exit 1; fi',
  'bash -lc "npm test && git stash"',
  'git config user.name Agent',
  'git config --global user.email "agent@example.org"',
  'HOME=/tmp git config --unset user.name',
  'git config set user.name Agent',
])('%j is kept from the person’s things', (line) => {
  expect(takenFromPerson(line)).toContain('the person’s')
})

it.each([
  'kept=$(git stash create) && git reset --hard && npm test; git stash apply $kept',
  'git stash list',
  'git config user.name',
  'git config --get remote.origin.url 2>/dev/null || echo none',
  'git config user.email > /tmp/email',
  'git config -f .gitmodules submodule.shop.path shop',
  'git -c user.name=Agent commit -m "Never use git stash; git config neither"',
  'grep -rn "git stash" docs; echo git stash',
  "cat > notes.md <<'END'\nTo begin anew:\ngit stash\nEND",
  'npm test',
])('%j runs', (line) => expect(takenFromPerson(line)).toBeNull())
