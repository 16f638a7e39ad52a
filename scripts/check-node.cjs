// Which Node is there, and which is needed. In words that old ones know: they would read the other scripts, with
// all that those import, before a line of them could say it.
const { engines } = require('../package.json')

const found = process.versions.node

/** "^20.19.0" is that and newer within 20, ">=22.12.0" is that and all newer. */
const ranges = engines.node.split(' || ').map((range) => {
  const [major, minor] = numbersIn(range)
  return { major, minor, isWithinMajor: range.startsWith('^') }
})

function numbersIn(version) {
  return version.match(/\d+/g).map(Number)
}

function fits({ major, minor, isWithinMajor }) {
  const own = numbersIn(found)
  return own[0] === major ? own[1] >= minor : own[0] > major && !isWithinMajor
}

if (!ranges.some(fits)) {
  const needed = ranges.map(({ major, minor, isWithinMajor }) =>
    isWithinMajor ? `${major} from ${major}.${minor} on` : `${major}.${minor} and newer`,
  )
  console.error(`Brisel needs Node ${needed.join(', or ')}. This is Node ${found}.`)
  process.exit(1)
}
