import { sharedTranslator, type Translate } from '../../../lib/i18n'

interface Forms {
  readonly plain?: (t: Translate<'code'>) => string
  readonly inFolder?: (t: Translate<'code'>, folder: string) => string
}

const REASONS: ReadonlyMap<unknown, Forms> = new Map<string, Forms>([
  [
    'not_a_repository',
    {
      plain: (t) => t('workspaceMode.reason.notARepository'),
      inFolder: (t, folder) => t('workspaceMode.reason.notARepositoryInFolder', { folder }),
    },
  ],
  [
    'no_commits',
    {
      plain: (t) => t('workspaceMode.reason.noCommits'),
      inFolder: (t, folder) => t('workspaceMode.reason.noCommitsInFolder', { folder }),
    },
  ],
  [
    'no_local_checkout',
    { inFolder: (t, folder) => t('workspaceMode.reason.noLocalCheckout', { folder }) },
  ],
  [
    'in_place_unsupported_platform',
    { plain: (t) => t('workspaceMode.reason.inPlaceUnsupportedPlatform') },
  ],
  ['in_place_other_computer', { plain: (t) => t('workspaceMode.reason.inPlaceOtherComputer') }],
  ['shared_repository', { plain: (t) => t('workspaceMode.reason.sharedRepository') }],
])

/**
 * Why a task cannot work in a folder. The server's words stand where there are none for this code,
 * or none that fit whether a folder is named.
 */
export function workspaceModeReason(
  code: string | null | undefined,
  folder: string | null | undefined,
  fallback: string,
): string {
  const forms = REASONS.get(code)
  const t = sharedTranslator('code')
  return (folder ? forms?.inFolder?.(t, folder) : forms?.plain?.(t)) ?? fallback
}
