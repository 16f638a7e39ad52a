import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { type BuildKind, CHANNELS } from '../../shared/updates/channels'
import { appPath, isPackaged, resourcesPath } from '../../shell/application'
import { buildKind } from '../home/brisel-home'

/** The build kind's icon, or the usual one where that file is missing: no icon shows as a blank. */
export function resolveChannelIconPath(
  kind: BuildKind,
  assetsDir: string,
  exists: (path: string) => boolean,
): string {
  const own = join(assetsDir, CHANNELS[kind].iconName)
  return exists(own) ? own : join(assetsDir, 'icon.png')
}

export const getIconPath = (): string =>
  resolveChannelIconPath(
    buildKind(),
    join(isPackaged ? resourcesPath : appPath, 'assets'),
    existsSync,
  )
