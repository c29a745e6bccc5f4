// `npm run build:android`: the bundle that the phone runs, compiled to its engine's bytecode.
import { buildAndroidBundle, installPackages } from './tools.mjs';

installPackages();
buildAndroidBundle();
