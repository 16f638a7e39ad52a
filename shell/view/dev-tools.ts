import type { Connection } from '../browser/pipe'

/** The developer tools of one page, in a window of their own. */
export function createDevTools({ root }: Connection, targetId: string) {
  let opened: string | null = null
  const openDevTools = async () => {
    opened = (await root.send('Target.openDevTools', { targetId })).targetId
  }
  /** Fails where the person has closed them already. */
  const close = async (tools: string) => {
    opened = null
    await root.send('Target.closeTarget', { targetId: tools })
  }
  return {
    openDevTools,
    toggleDevTools: () => (opened === null ? openDevTools() : close(opened).catch(openDevTools)),
  }
}
