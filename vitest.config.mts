import { defineConfig } from 'vitest/config';

const GAME = 'src/app/forms-game.test.tsx';
const folders = ['src', 'local-server', 'bench', 'scripts'];

export default defineConfig({
  /** Screens are tested in their browser form: `x.web.ts` before `x.ts`, and the web twin of the UI kit. */
  resolve: {
    alias: {
      'react-native-safe-area-context': `${import.meta.dirname}/src/ui/testing/safe-area.ts`,
      'react-native': 'react-native-web',
    },
    extensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
  },
  test: {
    // Modules are loaded once a worker, not once a file: no test leaves a module changed behind it.
    isolate: false,
    // Only a test that hangs is ended: how fast things are, the benchmarks tell.
    testTimeout: 600_000,
    hookTimeout: 600_000,
    expect: { poll: { timeout: 30_000 } },
    globalSetup: ['./src/testing/scratch-folder.ts'],
    setupFiles: ['./src/testing/setup.ts'],
    // A line that is still on its way when its file ends would count as a failure.
    disableConsoleIntercept: true,
    projects: [
      // Without `extends` a project knows nothing of what stands above.
      {
        extends: true,
        test: {
          name: 'rules',
          environment: 'node',
          include: folders.map((folder) => `${folder}/**/*.test.ts`),
        },
      },
      {
        extends: true,
        define: { __DEV__: 'true' },
        test: {
          name: 'screens',
          environment: 'jsdom',
          setupFiles: ['./src/ui/testing/setup.ts'],
          include: ['src/**/*.test.tsx'],
          exclude: [GAME],
        },
      },
      // A phone that a person plays with begins as it was bought, whatever other tests have left in their worker.
      {
        extends: true,
        define: { __DEV__: 'true' },
        test: {
          name: 'game',
          environment: 'jsdom',
          isolate: true,
          setupFiles: ['./src/ui/testing/setup.ts'],
          include: [GAME],
        },
      },
    ],
  },
});
