import { execFileSync } from 'node:child_process';
import { root } from '../../scripts/tools.mjs';

interface Entry {
  $: Record<string, string>;
}

/** What Android is told of the app, as the project's settings come out. */
export function readManifest() {
  const settings = execFileSync('npx', ['expo', 'config', '--type', 'introspect', '--json'], {
    cwd: root,
    encoding: 'utf8',
    shell: process.platform === 'win32',
  });
  const { manifest } = JSON.parse(settings)._internal.modResults.android.manifest;
  const permissions = manifest['uses-permission'] as Entry[];
  const [window] = manifest.application[0].activity as [Entry];
  const changes = window.$['android:configChanges']!.split('|');
  return {
    mayAskFor: (permission: string, apiLevel: number) =>
      permissions.some(
        ({ $ }) =>
          $['android:name'] === `android.permission.${permission}` &&
          $['tools:node'] !== 'remove' &&
          apiLevel <= Number($['android:maxSdkVersion'] ?? Number.POSITIVE_INFINITY),
      ),
    /** Android closes the app's window and opens a new one for any other change of the phone's settings. */
    bears: (change: string) => changes.includes(change),
  };
}

export type Manifest = ReturnType<typeof readManifest>;
