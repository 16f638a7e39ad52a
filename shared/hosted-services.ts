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
