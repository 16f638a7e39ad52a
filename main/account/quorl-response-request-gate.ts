import type { RequestGate } from '../server/server-token-listener'

/** Holds new tasks while a woken machine replaces its hosted credential. Without one, nothing waits. */
export const gateQuorlResponseCreationRequest: RequestGate = () => false
