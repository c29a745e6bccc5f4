/*
 * Gives the account named on the command line a new password and prints it, working directly on
 * the data folder.
 */
import { randomBytes } from 'node:crypto';
import { errorText } from '../src/shared/error-text';
import { giveNewPassword } from './accounts/new-password';
import { DATA_FOLDER, hasData, openDataFolder, takeDataFolder } from './data-folder';

// Whoever has lost a password, or has a thief signed in, gets back in by the server's own machine.

const [email = ''] = process.argv.slice(2);
try {
  if (!hasData(DATA_FOLDER)) {
    throw new Error(`There is no server’s data in ${DATA_FOLDER}. Name its folder in TALLOWVANE_DATA.`);
  }
  // The folder is taken before its database is opened, and a failure here leaves the password as
  // it was.
  await takeDataFolder(DATA_FOLDER);
  const database = openDataFolder(DATA_FOLDER);
  const password = await giveNewPassword({ database, now: Date.now, random: randomBytes }, email);
  // The password is shown last, so a failed change doesn't print one.
  database.close();
  console.log(
    `The new password of ${email} is ${password}\nIt counts for the server whose data is in ${DATA_FOLDER}. All devices of this account are signed out. Start the server, sign in, and choose a password of your own in SETTINGS.`,
  );
} catch (error) {
  console.error(errorText(error, 'The password could not be changed.'));
  process.exit(1);
}
