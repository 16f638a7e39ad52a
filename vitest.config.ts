import { availableParallelism } from 'node:os'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

export default defineConfig({
  // How long each file took: the longest begin first. Runs side by side would write over each other's notes.
  cacheDir: process.env.BRISEL_TEST_NOTES,
  plugins: [react()],
  test: {
    // What the app logs matters where a test fails.
    silent: 'passed-only',
    // A busy machine makes a test slow, not wrong.
    testTimeout: 120_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    // A failure says what it found, not "Array(1)".
    chaiConfig: { truncateThreshold: 280 },
    setupFiles: ['tests/patience.ts'],
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          // The shell gives its page the styles as text.
          css: true,
          include: ['{main,shell,shared,node,local-server,stand-ins}/**/*.test.ts'],
          setupFiles: ['tests/fresh-process.ts', 'tests/quiet-output.ts'],
          environment: 'node',
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'page',
          include: ['renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['tests/fresh-page.ts', 'renderer/lib/i18n/english.ts'],
          environment: 'jsdom',
          // One DOM for all files of a worker: to make one takes longer than most of them run.
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          name: 'journeys',
          // What runs real processes, with a window and without.
          include: ['tests/{journeys,trials}/**/*.test.ts'],
          globalSetup: 'tests/journeys/tools/before-all.ts',
          setupFiles: ['tests/quiet-output.ts'],
          environment: 'node',
          testTimeout: 300_000,
          expect: { poll: { timeout: 90_000 } },
          // They wait more than they work.
          maxWorkers: Math.ceil(availableParallelism() * 1.25),
          // After the others: it needs the machine for itself, and projects of unequal size must say so.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
