const INK = '#10263e';

const stroke = (width: number, color = INK) => `fill: none; stroke: ${color}; stroke-width: ${width}`;
const words = (size: number, more = '') => `font-size: ${size}px; ${more}`;
const bold = 'font-weight: 700';

/** How the sheet looks; every number is in millimetres. */
export const SHEET_STYLE = `
  text { fill: ${INK}; stroke: none; ${words(2.7)} }
  .paper { fill: #fff }
  .filled { fill: ${INK}; stroke: none }
  .mark { ${stroke(0.55)} }
  .aim { ${stroke(0.32)} }
  .band { fill: none; stroke: ${INK} }
  .arm { ${stroke(4)} }
  .frame { ${stroke(0.45)} }
  .minor { ${stroke(0.16, '#9babb8')} }
  .major { ${stroke(0.3, '#536d82')} }
  .tracking { ${stroke(0.55)}; stroke-dasharray: 2 1.5 }
  .bar { ${stroke(0.38)} }
  .top { ${words(3, bold)} }
  .brand { ${words(2.5, bold)}; fill: #55728c; letter-spacing: 0.8px }
  .title { ${words(4.2, bold)} }
  .instruction { ${words(2.25, bold)} }
  .context { ${words(2.55)} }
  /* Some labels stand on a line. */
  .aim-label { ${words(2.4, bold)}; stroke: #fff; stroke-width: 1; stroke-linejoin: round; paint-order: stroke }
  .note { ${words(2.5, bold)} }
  .step { ${words(3.2)} }
  .elevation { ${words(2.2)} }
  .bar-label { ${words(2.15, bold)} }
  .footer { ${words(2.15, bold)}; letter-spacing: 0.1px }`;
