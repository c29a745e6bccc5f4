// Keeps the app's page in the browser, so that it opens without reception. The build puts `FILES`, all that the page
// consists of, above this.
const KEPT = `page ${FILES.join(' ')}`;
/** The server writes these anew for every visit. */
const PAGE = ['/', '/local-settings.js'];

addEventListener('install', (event) => event.waitUntil(skipWaiting()));
addEventListener('activate', (event) => event.waitUntil(clients.claim()));

/** A former page stays until this one is here whole. */
async function keep() {
  const cache = await caches.open(KEPT);
  if (await cache.match('/')) return;
  await cache.addAll([...PAGE, ...FILES]);
  for (const name of await caches.keys()) if (name !== KEPT) await caches.delete(name);
}

// The page asks for it once it stands. While a worker is installed, the browser compiles each program whole that is kept: seconds
// of work on a cheap phone, which the page needs for itself.
addEventListener('message', (event) => event.waitUntil(keep()));

/** Only without a server: whoever has reception gets what that one has now. */
async function orKept(request, path) {
  try {
    return await fetch(request);
  } catch (error) {
    const kept = (await (await caches.open(KEPT)).match(path)) ?? (await caches.match(path));
    if (kept) return kept;
    throw error;
  }
}

/** Also of a former page: its files are called by their content. */
const isOfPage = (path) => [...PAGE, ...FILES].includes(path) || /[-.][0-9a-f]{32}\./.test(path);

addEventListener('fetch', (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (request.method !== 'GET' || origin !== location.origin) return;
  if (request.mode === 'navigate') event.respondWith(orKept(request, '/'));
  else if (isOfPage(pathname)) event.respondWith(orKept(request, pathname));
});
