import { defineConfig } from 'vitest/config';

/** Screens are tested in their browser form: `x.web.ts` before `x.ts`, and the web twin of the UI kit. */
const resolve = {
  alias: {
    'react-native-safe-area-context': `${import.meta.dirname}/src/ui/testing/safe-area.ts`,
    'react-native': 'react-native-web',
  },
  extensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
};

const folders = ['src', 'local-server', 'bench', 'scripts'];

/** Only a test that hangs is ended: how fast things are, the benchmarks tell. */
const patience = { testTimeout: 60_000, hookTimeout: 60_000 };

export default defineConfig({
  test: {
    // Modules are loaded once a worker, not once a file: no test leaves a module changed behind it.
    isolate: false,
    // The diagnostic trace belongs to the device's log.
    onConsoleLog: (text) => !text.startsWith('TV_DIAG'),
    projects: [
      {
        resolve,
        test: {
          name: 'rules',
          ...patience,
          environment: 'node',
          include: folders.map((folder) => `${folder}/**/*.test.ts`),
        },
      },
      {
        resolve,
        define: { __DEV__: 'true' },
        test: {
          name: 'screens',
          ...patience,
          environment: 'jsdom',
          setupFiles: ['./src/ui/testing/setup.ts'],
          include: ['src/**/*.test.tsx'],
        },
      },
    ],
  },
});
