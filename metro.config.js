const { getDefaultConfig } = require('expo/metro-config');

const config = getDefaultConfig(__dirname);
const { resolveRequest } = config.resolver;

config.resolver.assetExts.push('wasm');

// The settings of a build are written into its modules: none may come from a build with others.
const settings = Object.entries(process.env).filter(([name]) => name.startsWith('EXPO_PUBLIC_'));
config.cacheVersion += JSON.stringify(settings.sort());

// SQLite's package starts workers from files that can't be resolved by these names. The app never uses them.
const UNUSED = /sqlite3-(worker1|opfs-async-proxy)/;

config.resolver.resolveRequest = (context, name, platform) =>
  UNUSED.test(name) ? { type: 'empty' } : (resolveRequest ?? context.resolveRequest)(context, name, platform);

module.exports = config;
