// `npm run new-password -- friend@example.com`: gives an account of the local server a new password.
import { buildServer, fail, installPackages, run } from './tools.mjs';

const [email] = process.argv.slice(2);
if (!email) fail('Name the account’s address: npm run new-password -- friend@example.com');
installPackages();
run(process.execPath, [await buildServer('new-password'), email], { or: 'No password was changed' });
