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

// The app's modules are evaluated when they are first used, so the first screen waits for no other. Packages may do
// something by being there, and so are evaluated at once.
const { getTransformOptions } = config.transformer;
const blockList = new Proxy({}, { has: (_, path) => String(path).includes('node_modules') });
config.transformer.getTransformOptions = async (...given) => {
  const { transform, ...options } = await getTransformOptions(...given);
  return { ...options, transform: { ...transform, inlineRequires: { blockList } } };
};

module.exports = config;
