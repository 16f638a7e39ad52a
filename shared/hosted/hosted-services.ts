import { BUILD_HOSTED_DOMAIN, BUILD_HOSTED_SHORT_DOMAIN } from '../build-channel.gen'

type Service = 'auth' | 'console' | 'brisel' | 'view'

/**
 * One address, that of the API, leads to every service beside it. An environment under review has a
 * name of its own behind each of them but the console.
 */
export function hostedServiceUrl(service: Service, api: string): string {
  return service === 'console' && api.includes('://api-')
    ? api.replace('://api-', '://')
    : api.replace(/:\/\/api([.-])/, `://${service}$1`)
}

/** Whether a host belongs to the hosted service. An address that merely contains its name does not. */
export const isHostedName = (hostname: string): boolean =>
  [BUILD_HOSTED_DOMAIN, BUILD_HOSTED_SHORT_DOMAIN].some(
    (domain) => hostname === domain || hostname.endsWith(`.${domain}`),
  )
