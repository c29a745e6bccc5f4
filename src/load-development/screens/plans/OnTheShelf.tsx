/*
 * Warns of rounds already loaded above what is published now, and leads to the pages where they
 * can be marked as gone. It looks in two places: boxes, found through the plan and its snapshot,
 * and reloading batches, found in lists of the whole document. The boxes get a notice and a button
 * for each run, while the batches share one notice with their buttons below it. With nothing found
 * no notice shows.
 */
import { useMemo } from 'react';
import { View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { createReloading } from '../../../reloading/reloading';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdNotice } from '../../../ui/strong/panels';
import { batchesAbove, boxesAbove } from '../../workflow/shelf';
import { useBench } from '../bench-context';
import type { PlaceProps } from '../place-props';

/**
 * The mended text runs on from “Take them apart,” and a colon follows it, so it is passed as “and
 * press …” without a full stop.
 */
const noticeOf = (mended: string, lines: readonly string[]) =>
  [`Don’t fire these rounds. Take them apart, ${mended}:`, ...lines.map((line) => `• ${line}`)].join('\n');

/** All rounds that hold more than this plan says is published by now, wherever they were loaded. */
export function OnTheShelf({ place: { plan, snapshot } }: PlaceProps<'plan'>) {
  const { stages } = useBench();
  const { navigation } = useCore();
  const { openBatch } = useSubject(createReloading);
  // Each list is picked on its own, so that the memo below compares list by list and searches the
  // batches again when one of these is replaced, not at each change of the document.
  const loads = useDocument((document) => document.loads);
  const publishedCharges = useDocument((document) => document.publishedCharges);
  const reloadBatches = useDocument((document) => document.reloadBatches);
  const formerRecords = useDocument((document) => document.formerRecords);
  const components = useDocument((document) => document.components);
  const chronographSessions = useDocument((document) => document.chronographSessions);
  const boxes = useMemo(() => boxesAbove(plan, snapshot), [plan, snapshot]);
  const batches = useMemo(
    () =>
      batchesAbove(plan, {
        loads,
        publishedCharges,
        reloadBatches,
        formerRecords,
        components,
        chronographSessions,
      }),
    [plan, loads, publishedCharges, reloadBatches, formerRecords, components, chronographSessions],
  );
  return (
    <>
      {boxes.map(({ run, otherPlan, lines }) => (
        <View key={run.id} style={{ gap: 8 }}>
          <LdNotice warning>
            {noticeOf(
              `and press NO ROUNDS LEFT at their boxes${otherPlan ? ` of “${otherPlan}”` : ''}`,
              lines,
            )}
          </LdNotice>
          {/* They may belong to an older revision, whose runs this page doesn't show. */}
          <LdButton label="OPEN THESE BOXES" onPress={() => stages.openRun(run, 'ammunition')} />
        </View>
      ))}
      {batches.length > 0 && (
        <LdNotice warning>
          {noticeOf(
            'and press NO ROUNDS LEFT at their batches',
            batches.map(({ line }) => line),
          )}
        </LdNotice>
      )}
      <FewAtFirst few={3} items={batches}>
        {({ id, name }) => (
          <LdButton
            key={id}
            label={`OPEN BATCH ${name}`}
            onPress={() => navigation.goTo({ tab: 'records', recordTab: 'reloading' }, () => openBatch(id))}
          />
        )}
      </FewAtFirst>
    </>
  );
}
