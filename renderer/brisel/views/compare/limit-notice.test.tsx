/*
 * Checks that an empty hosted balance yields a notice for the hosted model alone. The hook is
 * rendered with a settings store and a usage context that the test fills in itself, so no server
 * is involved.
 */
import { renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { expect, test } from 'vitest'
import { HOSTED_PROVIDER } from '../../../../shared/hosted/hosted-provider'
import { UsageContext } from '../../state/account/usage'
import { settings } from '../../state/data/settings'
import { useModelUsageNotices } from './LimitNotice'

test('an empty balance keeps nobody from comparing models that they have a key for', () => {
  // Each provider recommends one model, which ties 'house' to the hosted provider and 'own' to the
  // one with a key. The other settings are spread in unchanged.
  settings.set({
    ...settings.get(),
    planningProvider: HOSTED_PROVIDER,
    providers: [{ type: 'anthropic', apiKey: '***', isDefault: false }],
    recommendedModels: { [HOSTED_PROVIDER]: ['house'], anthropic: ['own'] },
  })
  const usage = { reachable: true, balance: { usd: 0, alert: 'depleted' } }
  const account = { usage, providerType: HOSTED_PROVIDER, refresh: () => {} }
  const { result } = renderHook(() => useModelUsageNotices(['house', 'own']), {
    wrapper: ({ children }: { readonly children: ReactNode }) => (
      <UsageContext value={account}>{children}</UsageContext>
    ),
  })
  // The second notice is null, and reading kind through ?. turns that into undefined. The
  // positions follow the order of the models passed in.
  expect(result.current.map((notice) => notice?.kind)).toEqual(['balance_empty', undefined])
})
