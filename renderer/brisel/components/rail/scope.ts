/** By which the log knows the lists of files. */
export const CONTEXT_SCOPE = 'renderer.brisel.components.rail.ContextCard'
