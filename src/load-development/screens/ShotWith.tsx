/*
 * Warns about the barrel behind the given runs' figures, one notice for each text, and offers the
 * rifle's form where a change of barrel is involved. The same filtered runs feed both the texts
 * and the check for the button.
 */
import { useMemo } from 'react';
import { useSubject } from '../../core/core-context';
import { createFormRequests } from '../../records/form-requests';
import { LdButton } from '../../ui/strong/LdButton';
import { LdNotice } from '../../ui/strong/panels';
import { hadOtherBarrel } from '../model/analysis/one-barrel';
import type { Places } from '../workbench/place';
import { shotWithText } from '../workflow/shot-with';

interface ShotWithProps {
  runIds: readonly string[] | undefined;
  place: Places['plan'];
}

/** Whose figures these are, wherever they are told, and the way to say that the barrel was changed at another time. */
export function ShotWith({ runIds, place: { profile, snapshot } }: ShotWithProps) {
  const { open } = useSubject(createFormRequests);
  // Undefined runIds match no run, so the list is empty and not the whole snapshot. Memoizing it
  // keeps its identity, without which the texts below would be worked out at each drawing.
  const runs = useMemo(() => snapshot.runs.filter(({ id }) => runIds?.includes(id)), [runIds, snapshot]);
  const texts = useMemo(() => shotWithText(runs, snapshot), [runs, snapshot]);
  if (texts.length === 0) return null;
  return (
    <>
      {texts.map((text) => (
        <LdNotice key={text} warning>
          {text}
        </LdNotice>
      ))}
      {hadOtherBarrel(runs, snapshot) && (
        <LdButton
          compact
          label="CORRECT WHEN THE BARREL WAS CHANGED"
          onPress={() => open({ kind: 'rifle', id: profile.rifle.id })}
        />
      )}
    </>
  );
}
