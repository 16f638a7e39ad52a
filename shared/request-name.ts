/** Names a request that changes something. One that comes twice under a name is one. */
export const REQUEST_NAME_HEADER = 'X-Brisel-Request-Name'
