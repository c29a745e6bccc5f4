import { type ChartColumn, lineChartXml, pointChartXml } from '../../paper/workbook/chart';
import { distanceColumns, velocityEntry } from './report-facts';
import type { LabradarReportModel } from './report-model';

const TEAL = '008F86';
const GREY_BLUE = '7890A3';
const DARK_BLUE = '15364F';

/** Every round's velocity over the distance, and their mean as a bold line. Drawn from the sheet that it stands on. */
export function velocityChartXml(model: LabradarReportModel): string {
  const { importData, completeImport } = model;
  const distancesM = distanceColumns(model);
  const column = (index: number, values: ChartColumn['values']): ChartColumn => ({
    sheetName: 'Velocity graph',
    column: index,
    values,
  });
  const categories = column(0, distancesM);
  const means = distancesM.map(
    (distanceM) =>
      completeImport?.distanceStatistics.find((statistic) => statistic.distanceM === distanceM)?.meanFps,
  );
  return lineChartXml({
    title: 'Velocity versus distance - each physical round and mean',
    titleLanguage: 'en-ZA',
    x: { title: 'Distance (m)', id: 712345 },
    y: { title: 'Velocity (fps)', id: 712346 },
    series: [
      { index: 0, name: 'Mean', categories, values: column(1, means), colour: TEAL, widthEmu: 36000 },
      ...importData.shots.map((shot, i) => ({
        index: i + 1,
        name: shot.physicalRoundId || shot.shotId,
        categories,
        values: column(
          i + 3,
          distancesM.map((distanceM) => velocityEntry(shot, distanceM)?.velocityFps),
        ),
        colour: GREY_BLUE,
        widthEmu: 9000,
      })),
    ],
  });
}

export function residualChartXml({ fitEvidence }: LabradarReportModel): string {
  const residuals = fitEvidence?.result.residuals ?? [];
  const sheetName = 'Residual graph';
  return pointChartXml({
    title: 'Fit residual versus distance',
    x: { title: 'Distance (m)', id: 812345 },
    y: { title: 'Residual (fps)', id: 812346 },
    series: {
      name: 'Measured - predicted',
      x: { sheetName, column: 1, values: residuals.map(({ distanceM }) => distanceM) },
      y: { sheetName, column: 4, values: residuals.map(({ residualFps }) => residualFps) },
      fill: TEAL,
      outline: DARK_BLUE,
    },
  });
}
