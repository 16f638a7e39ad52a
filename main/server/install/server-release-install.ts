import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { rootCertificates } from 'node:tls'
import { appPath, folderPath, isPackaged, resourcesPath } from '../../../shell/application'
import { PYTHON_RANGE } from '../uv-paths'

/** A fresh Windows may lack the root that the package index needs, so the install brings our list. */
function publicRootsArgs(): readonly string[] {
  if (process.platform !== 'win32') return []
  const path = join(folderPath('userData'), 'public-roots.pem')
  writeFileSync(path, `${rootCertificates.join('\n')}\n`)
  return ['--ca-file', path]
}

/**
 * Lets the release script run an install, which gives a release exactly the dependencies it was
 * tested with. A source that a setting names is installed as it stands. Whoever wants what was there to be
 * kept beside the new server removes it.
 */
export function lockedServerInstallArgs(
  uv: string,
  installArgs: readonly string[],
  { keepReplaced = false } = {},
): readonly string[] {
  if (process.env['BRISEL_SERVER_PACKAGE']) return installArgs
  const folder = isPackaged ? resourcesPath : join(appPath, 'scripts')
  return [
    'run',
    '--no-project',
    '--no-config',
    '--python',
    PYTHON_RANGE,
    join(folder, 'install_release_server.py'),
    '--uv',
    uv,
    ...publicRootsArgs(),
    ...(keepReplaced ? ['--keep-replaced'] : []),
    '--',
    ...installArgs,
  ]
}
