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

const keptOf = async (path) => (await caches.open(KEPT)).match(path);

/** Only without a server: whoever has reception gets what that one has now. */
async function newest(request, path) {
  try {
    return await fetch(request);
  } catch (error) {
    const kept = await keptOf(path);
    if (kept) return kept;
    throw error;
  }
}

/** A file whose name tells its content. The browser keeps programs compiled only beside the copy that was kept here. */
const isForEver = (path) => /[-.][0-9a-f]{32}\./.test(path);
const once = async (request, path) => (await keptOf(path)) ?? fetch(request);

addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== location.origin) return;
  if (request.mode === 'navigate') event.respondWith(newest(request, '/'));
  else if ([...PAGE, ...FILES].includes(pathname))
    event.respondWith((isForEver(pathname) ? once : newest)(request, pathname));
});
