import { join } from 'node:path'
import { appPath } from '../../shell/application'

/** Which build of the page the window shows: the one that ships with the app, or a newer one. */
export type RendererLoad =
  | { readonly kind: 'bundled'; readonly path: string }
  | { readonly kind: 'ota'; readonly path: string; readonly version: string }

export const getBundledPath = (): string => join(appPath, 'dist/renderer/index.html')

/** To be asked right before each load of the window. */
export const resolveRendererLoad = (): RendererLoad => ({ kind: 'bundled', path: getBundledPath() })

export const getCachedVersion = (): string | null => null

/** Takes a build that did not load out of service for good. */
export const rollbackUI = async (): Promise<void> => {}
