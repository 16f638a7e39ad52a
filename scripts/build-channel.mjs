// Writes the constants that a build carries in itself. The committed file holds those of a
// development build; a release runs this with --release before it builds. An environment variable
// of a constant's own name sets that constant.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './setup.mjs'

const release = process.argv.includes('--release')
const hostedDomain = process.env.BUILD_HOSTED_DOMAIN || 'verdile.example'

/** Empty text means that the build says nothing, and the reader decides. */
const constants = {
  BUILD_BRISEL_SERVER_REF: '',
  BUILD_VEKKO_REF: '',
  BUILD_BRISEL_SERVER_CHANNEL: 'pypi',
  BUILD_BRISEL_SERVER_MIN_VERSION: '0.26.12.3.2',
  BUILD_QUORL_API_URL: release ? `https://api.${hostedDomain}` : '',
  BUILD_APP_VERSION: '2.26.12.4.1',
  BUILD_HOSTED_DOMAIN: hostedDomain,
  // The same maker's second, shorter domain, under which the models answer too.
  BUILD_HOSTED_SHORT_DOMAIN: 'vrd.example',
  // The install script of uv that a release for one platform may run.
  BUILD_UV_INSTALL_SHA256: '',
  // With its private half the maker signs newer builds of the page.
  BUILD_UI_PUBLIC_KEY: '',
}

const values = Object.fromEntries(
  Object.entries(constants).map(([name, value]) => [name, process.env[name] ?? value]),
)
if (release && !/^[0-9a-f]{64}$/i.test(values.BUILD_UV_INSTALL_SHA256)) {
  console.error(
    'A release needs BUILD_UV_INSTALL_SHA256, the SHA-256 digest of uv’s install script for its platform: without it, the app cannot set itself up where uv is missing.',
  )
  process.exit(1)
}
if (release && !values.BUILD_UI_PUBLIC_KEY) {
  console.error(
    'A release needs BUILD_UI_PUBLIC_KEY, which scripts/pack-page.mjs tells: without it, the app takes no newer page.',
  )
  process.exit(1)
}

const quoted = (text) => `'${text.replace(/[\\']/g, '\\$&')}'`
const lines = Object.entries(values).map(
  ([name, value]) => `export const ${name}: string = ${quoted(value)}\n`,
)
writeFileSync(
  join(root, 'shared/build-channel.gen.ts'),
  `// Written by scripts/build-channel.mjs.\n${lines.join('')}`,
)
