// Keeps the app's page in the browser, so that it opens without reception. The build puts `FILES`, all that the page
// consists of, above this.
const KEPT = `page ${FILES.join(' ')}`;
/** The server writes these anew for every visit. */
const PAGE = ['/', '/local-settings.js'];

addEventListener('install', (event) => {
  const keep = async () => {
    const cache = await caches.open(KEPT);
    await cache.addAll([...PAGE, ...FILES]);
    await skipWaiting();
  };
  event.waitUntil(keep());
});

addEventListener('activate', (event) => {
  const dropFormer = async () => {
    for (const name of await caches.keys()) if (name !== KEPT) await caches.delete(name);
    await clients.claim();
  };
  event.waitUntil(dropFormer());
});

/** Only without a server: whoever has reception gets what that one has now. */
async function orKept(request, path) {
  try {
    return await fetch(request);
  } catch (error) {
    const kept = await (await caches.open(KEPT)).match(path);
    if (kept) return kept;
    throw error;
  }
}

addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== location.origin) return;
  if (request.mode === 'navigate') event.respondWith(orKept(request, '/'));
  else if ([...PAGE, ...FILES].includes(pathname)) event.respondWith(orKept(request, pathname));
});
