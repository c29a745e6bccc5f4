/*
 * Sorts the shots that shotElsewhere finds for a plan into up to three folds, by whether they
 * count here. EarlierResults asks once and hands each fold its share; Results takes its title and
 * summary from that share and draws nothing when it is empty. Both ways out of a row go through
 * planEditors.leaveFor, so leaving the plan is handled in one place.
 */
import { Text, View } from 'react-native';
import { counted } from '../../../shared/words';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { Places } from '../../workbench/place';
import { exportsRoute, runRoute } from '../../workbench/route/route';
import {
  type ShotElsewhere,
  shotElsewhere,
  shotElsewhereWords,
  type Worth,
} from '../../workflow/shot-elsewhere';
import { useBench } from '../bench-context';
import { Fold } from '../Fold';

interface EarlierResultsProps {
  place: Places['plan'];
  onOpen?: () => void;
  startsOpen?: boolean;
  /** What doesn't count here leaves the phone with the revision that planned it. */
  leadsToExports?: boolean;
}

/**
 * The folds stand on the page in this order, whatever order the shots come in.
 */
const WORTHS: readonly Worth[] = ['here', 'apart', 'not'];

/**
 * Parts that are empty or missing drop out together with their separator, so a run with neither
 * powder nor change still reads without stray dots.
 */
const aboutRun = ({ powder, plannedIn, pointCount, changed }: ShotElsewhere): string =>
  [powder, plannedIn, `${counted(pointCount, 'point')} shot`, changed].filter(Boolean).join(' · ');

/** What was shot before the plan was changed: it stays with the revision that planned it, and is looked for here. */
export function EarlierResults(props: EarlierResultsProps) {
  const shot = shotElsewhere(props.place);
  return WORTHS.map((worth) => (
    <Results key={worth} {...props} shot={shot.filter(({ counts }) => counts === worth)} />
  ));
}

function Results({
  place,
  onOpen,
  startsOpen,
  leadsToExports,
  shot,
}: EarlierResultsProps & { shot: readonly ShotElsewhere[] }) {
  // The exports button needs all three: the caller's wish, a shot that doesn't count, and a
  // planned revision to lead to.
  const { planEditors } = useBench();
  if (shot.length === 0) return null;
  const { title, worth } = shotElsewhereWords(place, shot);
  return (
    <Fold startsOpen={startsOpen} summary={worth} title={title}>
      <FewAtFirst few={4} items={shot}>
        {(each) => (
          <View key={each.run.id} style={[common.row, { alignItems: 'center' }]}>
            <View style={{ flex: 1 }}>
              <Text style={common.text}>{each.run.label}</Text>
              <Text style={common.muted}>{aboutRun(each)}</Text>
            </View>
            {leadsToExports && each.counts === 'not' && each.planned && (
              <LdButton
                compact
                label="ITS EXPORTS"
                onPress={() => planEditors.leaveFor(exportsRoute(each.planned!))}
              />
            )}
            <LdButton
              compact
              label="OPEN"
              onPress={() => {
                // The caller's onOpen runs first, while this page still stands; the way to the run
                // is taken after it.
                onOpen?.();
                planEditors.leaveFor(runRoute(each.run));
              }}
            />
          </View>
        )}
      </FewAtFirst>
    </Fold>
  );
}
