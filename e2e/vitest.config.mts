import { defineConfig } from 'vitest/config';

export default defineConfig({
  cacheDir: '../node_modules/.vite',
  test: {
    root: import.meta.dirname,
    include: ['**/*.journey.ts'],
    testTimeout: 240_000,
    hookTimeout: 60_000,
    maxWorkers: 4,
  },
});
