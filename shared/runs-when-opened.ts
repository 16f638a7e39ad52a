/** What some system runs when it is opened: programs, installers, scripts, and links that hold a command. */
const RUN_WHEN_OPENED = new Set(
  [
    // Windows
    'appinstaller application appref-ms appx appxbundle bat chm cmd com cpl exe gadget hta inf ins isp',
    'jar jnlp job js jse lnk msc msh msh1 msh1xml msh2 msh2xml mshxml msi msix msixbundle msp mst pif ps1',
    'ps1xml ps2 ps2xml psc1 psc2 reg scf scr sct settingcontent-ms shb shs url vb vbe vbs website wll ws wsc',
    'wsf wsh xbap xll library-ms search-ms diagcab',
    // macOS
    'action app applescript command definition fileloc inetloc mpkg osx pkg prefpane scpt scptd terminal tool',
    'webloc workflow',
    // Linux
    'appimage bin deb desktop elf flatpakref out rpm run so',
    // Anywhere
    'bash csh fish ksh lua php pl py pyc pyw pyz pyzw rb sh zsh',
  ]
    .join(' ')
    .split(' '),
)

/** Whether a file of this name is a program, or may be one somewhere. Windows leaves out what follows a colon. */
export const runsWhenOpened = (name: string): boolean =>
  [name, name.split(':')[0] ?? ''].some((part) => RUN_WHEN_OPENED.has(endingOf(part)))

/** Windows leaves out dots and blanks at the end as well. */
const endingOf = (name: string): string => {
  const parts = name.split('.').map((part) => part.trim().toLowerCase())
  const last = parts.findLastIndex((part) => part !== '')
  return last > 0 ? (parts[last] ?? '') : ''
}
