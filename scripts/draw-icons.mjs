// Draws the logo, the launcher icons and the picture of the start from their SVG sources in `assets/`: `node scripts/draw-icons.mjs`.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { chromium } from 'playwright-core';
import { fail, findChromium, root } from './tools.mjs';

/** Android cuts launcher icons to shapes of its own: only the middle 61 % of the foreground is always seen. */
const SAFE_SHARE = 0.6;

const pictures = [
  { file: 'tallowvane-logo.png', source: 'tallowvane-logo.svg', width: 1172, height: 448 },
  { file: 'icon.png', source: 'icon.svg', width: 1024, height: 1024 },
  { file: 'adaptive-icon.png', source: 'mark.svg', width: 1024, height: 1024, share: SAFE_SHARE },
  { file: 'splash.png', source: 'mark.svg', width: 1024, height: 1024 },
  { file: 'favicon.png', source: 'icon.svg', width: 96, height: 96, round: true },
];

const assets = join(root, 'assets');
const executablePath = await findChromium();
if (!executablePath) fail('Drawing the icons needs Chromium: install your system\'s "chromium" package.');
const browser = await chromium.launch({ executablePath });
try {
  for (const { file, source, width, height, share = 1, round = false } of pictures) {
    const page = await browser.newPage({ viewport: { width, height } });
    await page.goto(pathToFileURL(join(assets, source)).href);
    await page.evaluate(
      ({ share, round }) => {
        const drawing = document.documentElement;
        drawing.style.transform = `scale(${share})`;
        if (round) drawing.style.clipPath = 'inset(0 round 22%)';
      },
      { share, round },
    );
    await page.screenshot({ path: join(assets, file), omitBackground: true });
    await page.close();
  }
} finally {
  await browser.close();
}
