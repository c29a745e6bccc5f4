/** Whether the browser can open the app without reception: it keeps pages only for addresses that it trusts. */
export const opensOffline = 'serviceWorker' in navigator;

/** The first screen comes first. */
const BEGIN_MS = 5000;

/** Has the browser keep the page. What it can't keep is only missed without reception. */
export function keepPage(): void {
  if (!opensOffline) return;
  const { serviceWorker } = navigator;
  const keep = async () => {
    await serviceWorker.register('/offline.js');
    (await serviceWorker.ready).active?.postMessage('keep');
  };
  setTimeout(() => keep().catch(() => {}), BEGIN_MS);
}
