import { startShell } from '../index'

const shell = await startShell({
  userData: process.argv[2] ?? '',
  headless: true,
  apiPort: 26_866,
  files: async () => ({ body: 'hello', type: 'text/html' }),
})
const window = await shell.openWindow({
  bounds: { width: 800, height: 600 },
  title: 'Test',
  background: '#000000',
  main: { partition: shell.partition('app', { persistent: true }) },
})
await window.main.load('http://app.localhost/')
process.stdout.write('started')
setInterval(() => undefined, 60_000)
