import { defineConfig } from 'vite'

/** The programs that Node runs: the app's main process, the local server, and the stand-ins. */
export default defineConfig({
  publicDir: false,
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
    rollupOptions: {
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
