import { writeFileSync } from 'node:fs'
import { defineConfig, type Plugin } from 'vite'

const OF_PACKAGE = /.*\/node_modules\/((?:@[^/]+\/)?[^/]+)\//

/** For what people install: which built file loads which others, and whose packages are in it. */
const noteParts: Plugin = {
  name: 'note-parts',
  writeBundle({ dir = '' }, bundle) {
    const parts = Object.values(bundle).flatMap((part) => {
      if (part.type !== 'chunk') return []
      const packages = part.moduleIds.flatMap((id) => OF_PACKAGE.exec(id)?.[1] ?? [])
      const loads = [...part.imports, ...part.dynamicImports]
      const isPractice = part.facadeModuleId?.includes('/local-server/practice/') ?? false
      return [{ file: part.fileName, loads, isPractice, packages: [...new Set(packages)] }]
    })
    writeFileSync(`${dir}-parts.json`, JSON.stringify(parts))
  },
}

/** The programs that Node runs: the app's main process, the local server, and the stand-ins. */
export default defineConfig({
  publicDir: false,
  plugins: [noteParts],
  // Packages come along in the programs that use them: the server would read a hundred small files at each
  // start. Those made for one system stay where they are, and so do those that are seldom needed.
  ssr: {
    noExternal: true,
    external: [
      '@lydell/node-pty',
      '@napi-rs/keyring',
      'https-proxy-agent',
      'pdfjs-dist',
      'sharp',
      'undici',
      'yaml',
    ],
  },
  build: {
    ssr: true,
    outDir: 'dist/node',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: {
      checks: { bundlerTimings: false },
      input: {
        main: 'main/index.ts',
        'coding-pty-host': 'main/coding/coding-pty-host.ts',
        'brisel-server': 'local-server/index.ts',
        'document-reader': 'local-server/reading/document-reader.ts',
        uv: 'stand-ins/uv/index.ts',
        'hosted-service': 'stand-ins/hosted-service/index.ts',
      },
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
})
