/*
 * Draws the top cards of the evidence panel from one LabradarReportModel: the headline figures,
 * the integrity of the sources and scope, and the calibration eligibility. The figures are
 * formatted in fps first and then passed with the user's document settings to chosenFigure.
 * Integrity reads the parser manifest and the saved scope and puts a fallback text wherever an
 * older import lacks them. The report digest comes in a later pass than the rest, so its line
 * begins as an ellipsis.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useDocument } from '../../../core/core-context';
import { figuresInFull } from '../../../records/velocity/session-figures';
import { chosenFigure } from '../../../shared/units-in-text';
import { onceDrawn } from '../../../ui/once-drawn';
import { Stat, Stats } from '../../../ui/Stat';
import type { LabradarReportModel } from '../../report/report-model';
import { muted, type StatusLine, success, warning } from '../../status-line';
import { StatusLines } from '../StatusLines';
import { decimals, shortHash } from './panel-texts';
import { evidenceStyles as styles } from './styles';

/** What was measured, whether it can be trusted, and what may be applied. */
export function EvidenceSummary({ model }: { model: LabradarReportModel }) {
  const { importData, meanFps, standardDeviationFps, extremeSpreadFps } = model;
  const settings = useDocument((document) => document.settings);
  const spread = `${decimals(standardDeviationFps, 1)} / ${decimals(extremeSpreadFps, 1)}`;
  const { mean, sd, es } = figuresInFull(model);
  // The unit is written once, after the pair. Below, the result is used as it comes only when it
  // has a note; otherwise the Stat shows the bare pair, such as "9.8 / 24.1", without "fps".
  const chosenSpread = chosenFigure(`${spread} fps`, settings, `${sd} / ${es} fps`);
  return (
    <>
      <Stats>
        <Stat label="PHYSICAL ROUNDS" value={String(importData.reportShotCount)} />
        <Stat
          label="REVIEWED MEAN"
          {...chosenFigure(`${decimals(meanFps, 1)} fps`, settings, `${mean} fps`)}
        />
        <Stat label="SD / ES" {...(chosenSpread.note ? chosenSpread : { value: spread })} />
      </Stats>
      <Integrity model={model} />
      <View style={styles.card}>
        <StatusLines lines={eligibilityLines(model)} />
      </View>
    </>
  );
}

function Integrity({ model }: { model: LabradarReportModel }) {
  const { completeImport, calibrationEligibility, evidenceScope, evidenceScopeIntegrityError } = model;
  // Without a complete import this is undefined, so each use below needs its own fallback: the
  // parser line says "Parser legacy" and shortHash is given undefined.
  const manifest = completeImport?.parserManifest;
  return (
    <View style={styles.card}>
      <StatusLines
        lines={[
          calibrationEligibility.sourceManifestVerified
            ? success('SOURCE MANIFEST VERIFIED')
            : warning('LEGACY / INCOMPLETE SOURCE MANIFEST'),
          muted(manifest ? `Parser ${manifest.parserId} ${manifest.semanticVersion}` : 'Parser legacy'),
        ]}
      />
      <Text style={styles.code}>Sources {shortHash(manifest?.sourceSetSha256)}</Text>
      <Text style={styles.code}>Parsed {shortHash(manifest?.parsedModelSha256)}</Text>
      <ReportDigest model={model} />
      <StatusLines
        lines={[
          evidenceScope
            ? success(`SAVED SCOPE · ${evidenceScope.profileVersionId}`)
            : warning('LEGACY UNSCOPED · RANGE DAY LINKING LOCKED'),
        ]}
      />
      <Text style={styles.code}>
        Profile {evidenceScope?.profileFingerprint ?? evidenceScopeIntegrityError ?? 'not persisted'}
      </Text>
    </View>
  );
}

/** A digest of thousands of trace points takes a phone a second: the page is drawn before. */
function ReportDigest({ model }: { model: LabradarReportModel }) {
  // Holds the model itself, not a flag. When another model arrives, the comparison below fails in
  // that same render, so the old state can't release the new model's digest too early.
  const [digested, setDigested] = useState<LabradarReportModel | null>(null);
  // What onceDrawn returns becomes the effect's cleanup, which React runs before the effect of a
  // new model and on unmount. The digest property is read only once the state matches, so the
  // first render doesn't touch it.
  useEffect(() => onceDrawn(() => setDigested(model)), [model]);
  return (
    <Text style={styles.code}>Report {digested === model ? shortHash(model.reportModelSha256) : '…'}</Text>
  );
}

/**
 * Gives four lines in a fixed order: the verdict on the mean V0, its reason, the verdict on the
 * apparent G7, its reason. The reason follows an eligible metric too, not just a refused one.
 */
function eligibilityLines({ calibrationEligibility }: LabradarReportModel): StatusLine[] {
  const { meanV0, apparentG7 } = calibrationEligibility;
  return [
    { name: 'MEAN V0', ...meanV0 },
    { name: 'APPARENT G7', ...apparentG7 },
  ].flatMap(({ name, eligible, reason }) => [
    eligible ? success(`${name}: ELIGIBLE`) : warning(`${name}: RECORD ONLY`),
    muted(reason),
  ]);
}
