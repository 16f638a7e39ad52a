/**
 * From a sign-out until its server has started anew, that server may still say that it has a
 * provider. The page, which reloads meanwhile, must not believe it.
 */
let isActive = false

export const isSignOutRoutingActive = (): boolean => isActive

export function beginSignOutRouting(): void {
  isActive = true
}

export function endSignOutRouting(): void {
  isActive = false
}
