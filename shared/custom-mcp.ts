/** The engine of MCP servers that a person adds by their address. */
export const CUSTOM_MCP_ENGINE = 'custom_mcp'

/**
 * Where a browser comes back from the login of such a server. The app listens there, and people who
 * register a client of their own at the login server need to see it.
 */
export const CUSTOM_MCP_REDIRECT_PORT = 47_295
export const CUSTOM_MCP_REDIRECT_URI = `http://127.0.0.1:${CUSTOM_MCP_REDIRECT_PORT}/callback`
