import { defineConfig } from 'vite'

/** The programs that Node runs: the app's main process and the stand-ins it talks to. */
export default defineConfig({
  publicDir: false,
  // Needed by no part of the app itself: it comes along in the program that uses it.
  ssr: { noExternal: ['werift'] },
  build: {
    ssr: true,
    outDir: 'dist/node',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      input: {
        main: 'main/index.ts',
        'coding-pty-host': 'main/coding/coding-pty-host.ts',
        'brisel-server': 'stand-ins/local-server/index.ts',
        'document-reader': 'stand-ins/local-server/agent/reading/document-reader.ts',
        uv: 'stand-ins/uv/index.ts',
        'hosted-service': 'stand-ins/hosted-service/index.ts',
      },
      output: { entryFileNames: '[name].js', chunkFileNames: 'chunks/[name]-[hash].js' },
    },
  },
})
