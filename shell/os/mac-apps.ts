import { run } from './run'

export type AppsRole = 'hide' | 'hideOthers' | 'unhide'

/** Each app can be hidden from outside, so nobody has to allow us to control the machine. */
const SCRIPT = `function run([role, id]) {
  ObjC.import('AppKit')
  const own = Number(id)
  const apps = ObjC.unwrap($.NSWorkspace.sharedWorkspace.runningApplications)
  for (const app of apps.filter((one) => one.activationPolicy === 0)) {
    if (role === 'unhide') app.unhide
    else if ((app.processIdentifier === own) === (role === 'hide')) app.hide
  }
}`

/** What the first menu of an app offers on a Mac. The windows belong to the browser's process. */
export async function changeShownApps(role: AppsRole, browserPid: number): Promise<void> {
  if (process.platform !== 'darwin') return
  await run(['osascript', '-l', 'JavaScript', '-e', SCRIPT, role, String(browserPid)])
}
