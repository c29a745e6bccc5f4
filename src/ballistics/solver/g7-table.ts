/** What identifies the drag data that a calculation used. */
export interface G7ReferenceAttestation {
  model: string;
  referenceDataId: string;
  sha256: string;
  source: string;
  license: string;
  approvedForProduction: boolean;
}

/** The standard G7 drag function: Mach number and drag coefficient. */
export const G7_REFERENCE_CSV = `0.00,0.1198
0.05,0.1197
0.10,0.1196
0.15,0.1194
0.20,0.1193
0.25,0.1194
0.30,0.1194
0.35,0.1194
0.40,0.1193
0.45,0.1193
0.50,0.1194
0.55,0.1193
0.60,0.1194
0.65,0.1197
0.70,0.1202
0.725,0.1207
0.75,0.1215
0.775,0.1226
0.80,0.1242
0.825,0.1266
0.85,0.1306
0.875,0.1368
0.90,0.1464
0.925,0.1660
0.95,0.2054
0.975,0.2993
1.00,0.3803
1.025,0.4015
1.05,0.4043
1.075,0.4034
1.10,0.4014
1.125,0.3987
1.15,0.3955
1.20,0.3884
1.25,0.3810
1.30,0.3732
1.35,0.3657
1.40,0.3580
1.50,0.3440
1.55,0.3376
1.60,0.3315
1.65,0.3260
1.70,0.3209
1.75,0.3160
1.80,0.3117
1.85,0.3078
1.90,0.3042
1.95,0.3010
2.00,0.2980
2.05,0.2951
2.10,0.2922
2.15,0.2892
2.20,0.2864
2.25,0.2835
2.30,0.2807
2.35,0.2779
2.40,0.2752
2.45,0.2725
2.50,0.2697
2.55,0.2670
2.60,0.2643
2.65,0.2615
2.70,0.2588
2.75,0.2561
2.80,0.2533
2.85,0.2506
2.90,0.2479
2.95,0.2451
3.00,0.2424
3.10,0.2368
3.20,0.2313
3.30,0.2258
3.40,0.2205
3.50,0.2154
3.60,0.2106
3.70,0.2060
3.80,0.2017
3.90,0.1975
4.00,0.1935
4.20,0.1861
4.40,0.1793
4.60,0.1730
4.80,0.1672
5.00,0.1618`;

/** Stored solutions are kept only while their drag data carries this very digest. */
export const G7_REFERENCE_ATTESTATION: Readonly<G7ReferenceAttestation> = Object.freeze({
  model: 'G7',
  referenceDataId: 'brl-g7-drag-84-points-v1',
  sha256: '6003edd3f77734c2b163293a8721a78eaa9c6e97f6ddc11864acaa1a21d704df',
  source:
    'US Army Ballistic Research Laboratory (Aberdeen) G7 reference drag data; copy pinned by the Git blob id of its file, 2ef772ec205ec7cc993ba26a162ad63773c9af4d',
  license: 'Public domain: measurement data of the US Government',
  approvedForProduction: true,
});

/** Whether drag data says what it is and may be used; no solution and no fit is made without. */
export function validReference(reference: G7ReferenceAttestation | null | undefined): boolean {
  return (
    !!reference &&
    reference.model === 'G7' &&
    reference.approvedForProduction === true &&
    !!reference.referenceDataId &&
    /^[0-9a-f]{64}$/i.test(reference.sha256) &&
    !!reference.source &&
    !!reference.license
  );
}

export const G7_POINTS: readonly { readonly mach: number; readonly cd: number }[] = Object.freeze(
  G7_REFERENCE_CSV.trim()
    .split(/\r?\n/)
    .map((line) => {
      const [mach, cd] = line.split(',').map(Number);
      return Object.freeze({ mach: mach!, cd: cd! });
    }),
);

const LAST = G7_POINTS.length - 1;
const FIRST_POINT = G7_POINTS[0]!;
const LAST_POINT = G7_POINTS[LAST]!;

const machAt = Float64Array.from(G7_POINTS, ({ mach }) => mach);
/** The curve from each point to the next: a cubic in the Mach number beyond the point. */
const cubic0 = Float64Array.from(G7_POINTS, ({ cd }) => cd);
const cubic1 = new Float64Array(LAST);
const cubic2 = new Float64Array(LAST);
const cubic3 = new Float64Array(LAST);
for (let k = 0; k < LAST; k += 1) {
  // An end interval lacks a neighbour on one side: with its own chord at both ends it is a straight line.
  const isEnd = k === 0 || k === LAST - 1;
  const width = machAt[k + 1]! - machAt[k]!;
  const chord = slopeBetween(k, k + 1);
  const startSlope = isEnd ? chord : slopeBetween(k - 1, k + 1);
  const endSlope = isEnd ? chord : slopeBetween(k, k + 2);
  cubic1[k] = startSlope;
  cubic2[k] = (3 * chord - 2 * startSlope - endSlope) / width;
  cubic3[k] = (startSlope + endSlope - 2 * chord) / (width * width);
}

function slopeBetween(from: number, to: number): number {
  return (G7_POINTS[to]!.cd - G7_POINTS[from]!.cd) / (G7_POINTS[to]!.mach - G7_POINTS[from]!.mach);
}

/** A projectile slows down gradually, so the next question mostly falls between the same points as the last. */
let point = 0;

/** The drag coefficient on a smooth curve through every point; NaN for a Mach number that is none. */
export function interpolateStandardG7Cd(mach: number): number {
  if (mach <= FIRST_POINT.mach) return Number.isFinite(mach) ? FIRST_POINT.cd : Number.NaN;
  if (mach >= LAST_POINT.mach) return Number.isFinite(mach) ? LAST_POINT.cd : Number.NaN;
  while (mach < machAt[point]!) point -= 1;
  while (mach >= machAt[point + 1]!) point += 1;
  const beyond = mach - machAt[point]!;
  return cubic0[point]! + beyond * (cubic1[point]! + beyond * (cubic2[point]! + beyond * cubic3[point]!));
}
