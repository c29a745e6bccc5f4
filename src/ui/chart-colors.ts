/** What charts and photos are drawn with; each stands out from the dark track and from the others. */
export const chartColors = {
  track: '#08090A',
  seriesBlue: '#087DF0',
  seriesTeal: '#00877F',
  seriesCopper: '#C45710',
  seriesGreen: '#16865A',
  seriesRed: '#C9364E',
  markerFiducial: 'rgba(40, 123, 255, 0.82)',
  markerAim: 'rgba(255, 166, 35, 0.9)',
  markerShot: 'rgba(223, 53, 76, 0.92)',
} as const;
