import { defineConfig } from 'vitest/config';

/** Screens are tested in their browser form: `x.web.ts` before `x.ts`, and the web twin of the UI kit. */
const resolve = {
  alias: { 'react-native': 'react-native-web' },
  extensions: ['.web.tsx', '.web.ts', '.tsx', '.ts', '.mjs', '.js', '.json'],
};

const folders = ['src', 'local-server', 'bench', 'scripts'];

export default defineConfig({
  test: {
    // The diagnostic trace belongs to the device's log.
    onConsoleLog: (text) => !text.startsWith('TV_DIAG'),
    projects: [
      {
        resolve,
        test: {
          name: 'rules',
          environment: 'node',
          include: folders.map((folder) => `${folder}/**/*.test.ts`),
        },
      },
      {
        resolve,
        define: { __DEV__: 'true' },
        test: {
          name: 'screens',
          environment: 'jsdom',
          setupFiles: ['./src/ui/testing/setup.ts'],
          include: ['src/**/*.test.tsx'],
        },
      },
    ],
  },
});
