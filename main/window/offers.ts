import { BUILD_UI_PUBLIC_KEY } from '../../shared/build-channel.gen'
import type { BuildOffers } from '../../shared/vekkotron'
import { isPackaged } from '../../shell/application'
import { QUORL_API_HOST } from '../home/quorl-urls'
import { getShippedServer } from '../server/server-source'

/** A domain that nobody can have: a build names it until there is a hosted service. */
const isNowhere = (address: string): boolean =>
  URL.parse(address)?.hostname.endsWith('.example') ?? false

/** A trial plays all that is missing. Who has installed a release must not be led to it. */
export const buildOffers = (): BuildOffers => ({
  account: !isPackaged || !isNowhere(QUORL_API_HOST),
  connectors: getShippedServer() === null,
  updates: !isPackaged || BUILD_UI_PUBLIC_KEY !== '',
})
