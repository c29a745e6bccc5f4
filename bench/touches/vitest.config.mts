import { defineConfig } from 'vitest/config';

/** The benchmark drives the app as the journeys do, and says by itself what it finds. */
export default defineConfig({
  cacheDir: '../../node_modules/.vite',
  test: {
    root: import.meta.dirname,
    include: ['*.timing.ts'],
    testTimeout: 3_600_000,
    hookTimeout: 60_000,
    onConsoleLog: () => false,
    reporters: ['dot'],
  },
});
