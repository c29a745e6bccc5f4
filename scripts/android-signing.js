// Signs releases with the owner's own key, where the build names its folder.
const { join } = require('node:path');
const { withAppBuildGradle } = require('expo/config-plugins');

/**
 * Runs from the start of the release block to the word debug, without crossing a closing brace, so
 * the debug build's own signing line isn't touched.
 */
const SIGNED_FOR_TESTS = /(\n {8}release \{[^}]*?signingConfig signingConfigs\.)debug/;

/**
 * Gradle reads the path as a string in single quotes: a'b becomes 'a\'b'.
 */
const quoted = (path) => `'${path.replace(/[\\']/g, '\\$&')}'`;

module.exports = (config) =>
  withAppBuildGradle(config, (project) => {
    const folder = process.env.TALLOWVANE_ANDROID_KEY;
    if (!folder) return project;
    const { contents } = project.modResults;
    if (!SIGNED_FOR_TESTS.test(contents))
      throw new Error('The Android template signs releases in another way.');
    const [store, password] = ['app.keystore', 'password'].map((name) => quoted(join(folder, name)));
    const signing = `
        release {
            storeFile file(${store})
            storePassword file(${password}).text.trim()
            keyAlias 'tallowvane'
            keyPassword file(${password}).text.trim()
        }`;
    // The signing block is added by a function, because in a replacement string a $ in the
    // folder's name would have a meaning of its own.
    project.modResults.contents = contents
      .replace(SIGNED_FOR_TESTS, '$1release')
      .replace('    signingConfigs {', (begin) => begin + signing);
    return project;
  });
