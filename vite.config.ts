import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { pageStages } from './vite.stages'

/** The page: everything under renderer/, served from the app's own origin. */
export default defineConfig({
  root: 'renderer',
  base: './',
  plugins: [react(), pageStages()],
  build: {
    outDir: '../dist/renderer',
    emptyOutDir: true,
    target: 'chrome130',
    chunkSizeWarningLimit: 2000,
  },
  server: { host: '127.0.0.1' },
})
