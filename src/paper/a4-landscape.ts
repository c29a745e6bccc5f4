export const A4_LANDSCAPE_MM = { widthMm: 297, heightMm: 210 } as const;

/** The same for the printer, which rounds up by itself: on a page that is a hair too short, sheets spill over. */
export const A4_LANDSCAPE_POINTS = { widthPoints: 841.89, heightPoints: 595.28 } as const;
