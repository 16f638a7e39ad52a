/** The engine of MCP servers that a person adds by their address. */
export const CUSTOM_MCP_ENGINE = 'custom_mcp'

/** How the connections to them are named. */
export const isCustomMcpId = (name: unknown): name is string =>
  typeof name === 'string' && /^cm-[0-9a-f]{32}$/.test(name)

/**
 * Where a browser comes back from the login of such a server. The app listens there, and people who
 * register a client of their own at the login server need to see it.
 */
export const CUSTOM_MCP_REDIRECT_PORT = 47_295
export const CUSTOM_MCP_REDIRECT_URI = `http://127.0.0.1:${CUSTOM_MCP_REDIRECT_PORT}/callback`
