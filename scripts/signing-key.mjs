// The key that signs the Android app. Phones take an update only when it is signed like the app that they have, so it lies
// outside the project, and outlives every build.
import { spawnSync } from 'node:child_process';
import { createHash, randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { fail } from './tools.mjs';

const ALIAS = 'tallowvane';
/** Android wants a certificate that outlives the app. */
const VALID_DAYS = '36500';

/** Java's own tool, which Android builds need anyway. */
function keytool(args) {
  const program = process.env.JAVA_HOME ? join(process.env.JAVA_HOME, 'bin/keytool') : 'keytool';
  const { status, stdout, stderr, error } = spawnSync(program, args);
  if (status === 0) return stdout;
  const reason = error
    ? 'Java was not found. Install a JDK and set JAVA_HOME'
    : String(stdout) + String(stderr);
  fail(`The key that signs the app can’t be used: ${reason.trim()}.`);
}

/** Gives the folder of the key, which is made where there is none yet, and the digest of its certificate. */
export function signingKey(
  folder = process.env.TALLOWVANE_ANDROID_KEY || join(homedir(), '.tallowvane-key'),
) {
  const [store, password] = [join(folder, 'app.keystore'), join(folder, 'password')];
  const access = ['-keystore', store, '-storepass:file', password, '-alias', ALIAS];
  if (!existsSync(store)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(password, randomBytes(24).toString('hex'), { mode: 0o600 });
    const kind = ['-storetype', 'PKCS12', '-keyalg', 'RSA', '-keysize', '3072', '-validity', VALID_DAYS];
    keytool(['-genkeypair', ...access, ...kind, '-dname', 'CN=TallowVane']);
    console.log(
      `The key that signs your app is new: ${folder}. Keep a copy: without it no phone takes an update.`,
    );
  }
  const certificate = keytool(['-exportcert', ...access]);
  return { folder, certificateSha256: createHash('sha256').update(certificate).digest('hex') };
}
