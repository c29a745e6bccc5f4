const READ_BY_THEN_MS = 60_000;

/** Saves a file from the page to the browser's download folder. */
export function download(name: string, content: Blob) {
  const address = URL.createObjectURL(content);
  const link = Object.assign(document.createElement('a'), { href: address, download: name });
  link.click();
  setTimeout(() => URL.revokeObjectURL(address), READ_BY_THEN_MS);
}
