/**
 * A browser opens six connections to one address, and a stream keeps its own for as long as the agent
 * works. So the desktop's page asks for each stream at another of these ports, and the shell leads them
 * all to the local server. No program listens there: only the system itself may.
 */
export const STREAM_PORTS: readonly number[] = Array.from({ length: 20 }, (_, at) => 200 + at)
