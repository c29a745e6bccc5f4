import type { Updater } from './updater';

export const updater: Updater | null = null;
