import type { BrowserContext } from 'playwright-core';

/** The last corner of a printed page, as somebody holds it into the light: with one target's code on it. */
export async function photographCorner(phone: BrowserContext, html: string) {
  const camera = await phone
    .browser()!
    .newPage({ viewport: { width: 700, height: 900 }, deviceScaleFactor: 2 });
  await camera.setContent(html);
  const corner = await camera.evaluate(() => {
    const sheet = document.querySelector<HTMLElement>('.page')!;
    sheet.style.transform = 'rotate(9deg)';
    sheet.style.filter = 'blur(0.4px) brightness(0.8)';
    const { right, bottom } = sheet.getBoundingClientRect();
    return { x: right - 450, y: bottom - 450, width: 400, height: 400 };
  });
  const buffer = await camera.screenshot({ clip: corner, fullPage: true, type: 'jpeg', quality: 80 });
  await camera.close();
  return { name: 'IMG_0412.JPEG', mimeType: 'image/jpeg', buffer };
}

/** The first page of several targets as a whole, from where somebody stands. */
export async function photographPage(phone: BrowserContext, html: string) {
  const camera = await phone
    .browser()!
    .newPage({ viewport: { width: 900, height: 1200 }, deviceScaleFactor: 3 });
  await camera.setContent(html);
  const buffer = await camera.locator('.page').first().screenshot({ type: 'jpeg', quality: 85 });
  await camera.close();
  return { name: 'IMG_0411.JPEG', mimeType: 'image/jpeg', buffer };
}
