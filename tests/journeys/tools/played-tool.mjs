// Plays the coding tool of another maker: keeps one talk for each folder, as that does, and notes what it was told.
import { execFileSync } from 'node:child_process'
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'

const [, , notes, ...args] = process.argv
const cwd = process.cwd()
const talks = join(process.env['CLAUDE_CONFIG_DIR'], 'projects')
const talk = join(talks, `${cwd.replaceAll(/\W/g, '-')}.txt`)
const note = (text) => appendFileSync(notes, `${cwd}: ${text}\n`)

if (args.includes('--continue')) {
  if (!existsSync(talk)) {
    process.stdout.write('No conversation found to continue\n')
    process.exit(1)
  }
  note(`goes on after ${readFileSync(talk, 'utf8').trim().split('\n').join(', ')}`)
} else {
  note('begins')
}
process.stdout.write('> ')
createInterface({ input: process.stdin }).on('line', (line) => {
  if (line === '/exit') process.exit(0)
  mkdirSync(talks, { recursive: true })
  appendFileSync(talk, `${line}\n`)
  if (line === 'Commit') {
    const ada = ['-c', 'user.name=Ada', '-c', 'user.email=ada@example.org']
    writeFileSync('made.txt', '')
    execFileSync('git', ['add', '.'])
    execFileSync('git', [...ada, 'commit', '--quiet', '--message=Work'])
  }
  note(line)
})
