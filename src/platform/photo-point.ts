/** In pixels of the photo, from its top left corner. */
export interface PhotoPoint {
  readonly x: number;
  readonly y: number;
}

export function middleOf(corners: readonly PhotoPoint[]): PhotoPoint {
  const mean = (axis: keyof PhotoPoint) =>
    corners.reduce((sum, corner) => sum + corner[axis] / corners.length, 0);
  return { x: mean('x'), y: mean('y') };
}
