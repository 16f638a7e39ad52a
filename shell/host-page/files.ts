import { readFile } from 'node:fs/promises'
import {
  closedPlacesScript,
  hostPage,
  hostScript,
  hostStyles,
  iconScript,
  keysScript,
  menuScript,
  questionScript,
  requestsScript,
} from '../page-scripts'
import type { FileSource, ServedFile, WindowOptions } from '../types'
import { inScope } from '../view/bridge'
import type { HostCalls } from './calls'

export type Look = Pick<WindowOptions, 'title' | 'background' | 'icon'>

/** What the page of the window opened last shows: its look, and the view that it begins with. */
export interface HostPageContent {
  readonly look: Look
  readonly firstView: Parameters<HostCalls['createView']> | null
}

/** With its styles within, or the window would be white until they came. */
const page: ServedFile = {
  body: hostPage.replace('<style>', `<style>${hostStyles}`),
  type: 'text/html; charset=utf-8',
}

/** What views may ask for. A view gets none of it unless the app also says yes at its request. */
const delegated = [
  'autoplay',
  'camera',
  'clipboard-read',
  'clipboard-write',
  'display-capture',
  'encrypted-media',
  'fullscreen',
  'geolocation',
  'microphone',
  'midi',
  'picture-in-picture',
  'screen-wake-lock',
]

const manifest = ({ title, background }: Look) => ({
  name: title,
  short_name: title,
  version: '1.0.0',
  id: '/',
  scope: '/',
  start_url: '/',
  display: 'standalone',
  background_color: background,
  theme_color: background,
  icons: [{ src: '/icon.png', sizes: '256x256', type: 'image/png', purpose: 'any' }],
  permissions_policy: {
    'controlled-frame': ['self'],
    'cross-origin-isolated': ['self'],
    ...Object.fromEntries(delegated.map((name) => [name, ['*']])),
  },
})

/** A dark square of the size that the browser asks for, where a window has no icon. */
const plainIcon = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAQAAAAEAAQMAAABmvDolAAAAA1BMVEUKCg/AvU0XAAAAH0lEQVR42u3BAQ0AAADCoPdPbQ43oAAAAAAAAAAAvg0hAAABYOSdlwAAAABJRU5ErkJggg==',
  'base64',
)

/** In one piece, and with its first view at once: the window waits for both. */
const script = (firstView: HostPageContent['firstView']) =>
  inScope(
    [
      keysScript,
      menuScript,
      questionScript,
      iconScript,
      closedPlacesScript,
      requestsScript,
      hostScript,
    ],
    firstView ? `host.createView(...${JSON.stringify(firstView)})` : '',
  )

/** The files of the page that holds the views. */
export const hostPageFiles =
  (content: () => HostPageContent): FileSource =>
  async (path) => {
    const { look, firstView } = content()
    if (path.endsWith('.webmanifest'))
      return { body: JSON.stringify(manifest(look)), type: 'application/manifest+json' }
    if (path === '/host.js')
      return { body: script(firstView), type: 'text/javascript; charset=utf-8' }
    if (path !== '/icon.png') return path === '/' ? page : null
    const { icon } = look
    return {
      body: icon ? await readFile(icon).catch(() => plainIcon) : plainIcon,
      type: 'image/png',
    }
  }
