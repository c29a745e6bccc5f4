export type WorkbenchLink =
  { available: true; url: string } | { available: false; reason: 'offline' | 'missing' | 'invalid' };

/** The address of the web cabinet beside the configured server. */
export function cabinetWorkbenchLink(serverAddress: string, online: boolean): WorkbenchLink {
  if (!online) return { available: false, reason: 'offline' };
  const address = serverAddress.trim();
  if (!address) return { available: false, reason: 'missing' };
  let url: URL;
  try {
    url = new URL(address);
  } catch {
    return { available: false, reason: 'invalid' };
  }
  const plain = !url.username && !url.password && !/[?#]/.test(address);
  if (!plain || !/^https?:$/.test(url.protocol)) return { available: false, reason: 'invalid' };
  url.pathname = `${url.pathname.replace(/\/+$/, '').replace(/\/api\/v1$/i, '')}/cabinet`;
  return { available: true, url: url.href.replace(/\/$/, '') };
}
