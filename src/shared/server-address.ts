import { KNOWN_LEGACY_ADDRESSES, PRODUCTION_API_URL, RETIRED_BETA_API_HOST } from './build-settings';

const API_PATH = '/api/v1';

/** The address every request starts from, made of what the user typed; the empty text when it is unusable. */
export function normalizeConfiguredApiUrl(address: unknown): string {
  const text = trimmed(address);
  const url = parsed(text);
  if (!url || url.username || url.password || /[?#]/.test(text)) return '';
  if (isRetired(url)) return PRODUCTION_API_URL;
  const path = url.pathname.replace(/\/+$/, '');
  return `${url.protocol}//${url.host}${path.toLowerCase().endsWith(API_PATH) ? path : path + API_PATH}`;
}

/** A name by which a machine calls itself alone. */
export const isThisMachine = (hostname: string): boolean => /^(?:localhost|127\..+|\[::1\])$/.test(hostname);

/** The address in force, where it leads to the same server from another machine, too. */
export function addressForOthers(address: string | null): string | null {
  const base = normalizeConfiguredApiUrl(address);
  return base && !isThisMachine(new URL(base).hostname) ? base : null;
}

export function isRetiredBetaApiHost(address: unknown): boolean {
  const url = parsed(trimmed(address));
  return url !== null && isRetired(url);
}

export function rejectRetiredBetaApiHost<Address>(address: Address, label = 'API URL'): Address {
  if (isRetiredBetaApiHost(address)) {
    throw new Error(`${label} targets the retired beta host and is blocked.`);
  }
  return address;
}

/** Moves the addresses of former servers to the production server; any other is only trimmed. */
export function migrateKnownLegacyApiUrl(address: unknown): string {
  const text = trimmed(address);
  const key = text.replace(/\/+$/, '').toLowerCase();
  const isFormer = isRetiredBetaApiHost(key) || KNOWN_LEGACY_ADDRESSES.has(addressFingerprint(key));
  return isFormer ? PRODUCTION_API_URL : text;
}

/** The key's length and two 32-bit hashes of it, FNV-1a and DJB2. */
function addressFingerprint(key: string): string {
  let fnv = 2166136261;
  let djb = 5381;
  for (let i = 0; i < key.length; i += 1) {
    const unit = key.charCodeAt(i);
    fnv = Math.imul(fnv ^ unit, 16777619);
    djb = Math.imul(djb, 33) ^ unit;
  }
  const hex = (hash: number) => (hash >>> 0).toString(16).padStart(8, '0');
  return `${key.length}:${hex(fnv)}:${hex(djb)}`;
}

function trimmed(address: unknown): string {
  return String(address ?? '').trim();
}

/** A bare host is taken as https; null for another scheme ("ftp://…") and for what is no address. */
function parsed(text: string): URL | null {
  const hasWebScheme = /^https?:\/\//i.test(text);
  if (!text || (!hasWebScheme && /^[a-z][a-z0-9+.-]*:\//i.test(text))) return null;
  try {
    return new URL(hasWebScheme ? text : `https://${text}`);
  } catch {
    return null;
  }
}

function isRetired(url: URL): boolean {
  return url.hostname.toLowerCase() === RETIRED_BETA_API_HOST;
}
