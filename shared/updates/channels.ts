import { BUILD_HOSTED_DOMAIN } from '../build-channel.gen'

/**
 * The build kind keeps the release streams apart on one machine: each has its own home folder,
 * name and hosted service. "stable" is the rolling build of the staging branch.
 */
export const BUILD_KINDS = ['dev', 'preview', 'stable', 'prod'] as const
export type BuildKind = (typeof BUILD_KINDS)[number]

export interface Channel {
  readonly kind: BuildKind
  /** Directly below the person's own home folder. */
  readonly homeDirName: string
  readonly apiHost: string
  /** The label that `apiHost` carries; empty for production. */
  readonly envSlug: string
  /** The local server's branch, where neither the environment nor the build names one. */
  readonly serverRef: string
  /** Names the folder of the browser's profile. */
  readonly appName: string
  readonly iconName: string
}

const PRODUCTION = { apiHost: `https://api.${BUILD_HOSTED_DOMAIN}`, envSlug: '' }
const STAGING = { apiHost: `https://api.staging.${BUILD_HOSTED_DOMAIN}`, envSlug: 'staging' }

export const CHANNELS = {
  dev: {
    kind: 'dev',
    homeDirName: '.brisel-dev',
    ...STAGING,
    serverRef: 'main',
    appName: 'Verdile Brisel (Dev)',
    iconName: 'icon.png',
  },
  preview: {
    kind: 'preview',
    homeDirName: '.brisel-preview',
    ...STAGING,
    serverRef: 'staging',
    appName: 'Verdile Brisel (Preview)',
    iconName: 'icon-preview.png',
  },
  stable: {
    kind: 'stable',
    homeDirName: '.brisel-stable',
    ...STAGING,
    serverRef: 'staging',
    appName: 'Verdile Brisel (Staging)',
    iconName: 'icon-staging.png',
  },
  prod: {
    kind: 'prod',
    homeDirName: '.brisel',
    ...PRODUCTION,
    serverRef: 'main',
    appName: 'vekko',
    iconName: 'icon.png',
  },
} as const satisfies { readonly [Kind in BuildKind]: Channel & { readonly kind: Kind } }

export function isBuildKind(text: string): text is BuildKind {
  return (BUILD_KINDS as readonly string[]).includes(text)
}

/** Blank text means a release from before build kinds existed. A typo throws. */
export function normalizeBuildKind(raw: string, source: string): BuildKind {
  const kind = raw.trim().toLowerCase()
  if (kind === '') return 'prod'
  if (isBuildKind(kind)) return kind
  throw new Error(
    `[channels] invalid build kind "${raw}" from ${source}. ` +
      `Expected one of: ${BUILD_KINDS.join(', ')}. ` +
      "Refusing to fall back to prod so a typo can't point a non-prod build at the production data home.",
  )
}

const LABELLED_HOST = new RegExp(
  `^https?://api\\.([a-z0-9-]+)\\.${BUILD_HOSTED_DOMAIN.replaceAll('.', '\\.')}(?![\\w.-])`,
  'i',
)

export function envSlugForApiHost(apiHost: string): string {
  return LABELLED_HOST.exec(apiHost)?.[1] ?? ''
}

/** For exact comparison: a path or a final slash makes no difference. */
export function normalizeApiOrigin(apiHost: string | null | undefined): string {
  const text = (apiHost ?? '').trim()
  if (text === '') return ''
  return (URL.canParse(text) ? new URL(text).origin : text.replace(/\/+$/, '')).toLowerCase()
}

export interface ChannelConsistency {
  readonly ok: boolean
  readonly kind: BuildKind
  readonly expectedSlug: string
  readonly actualSlug: string
  readonly expectedApiHost: string
  readonly actualApiHost: string
}

/** Whether a build talks to the hosted service of its own kind. */
export function checkChannelConsistency(
  kind: BuildKind,
  actualApiHost: string,
): ChannelConsistency {
  const { apiHost, envSlug } = CHANNELS[kind]
  const actual = normalizeApiOrigin(actualApiHost)
  return {
    ok: actual === '' ? kind === 'prod' : actual === normalizeApiOrigin(apiHost),
    kind,
    expectedSlug: envSlug,
    actualSlug: envSlugForApiHost(actualApiHost),
    expectedApiHost: apiHost,
    actualApiHost,
  }
}
