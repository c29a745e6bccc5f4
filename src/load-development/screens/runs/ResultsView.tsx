import { useCallback, useState } from 'react';
import { LdSection } from '../../../ui/strong/panels';
import type { DevelopmentStep } from '../../model/records/plan-types';
import { nextPoint } from '../../run-editor/points';
import { PointPart } from './PointPart';
import { useRunContent, useRunEditor } from './run-context';

/** What was measured at each test point. One is open at a time, first the next to shoot. */
export function ResultsView({ step }: { step: DevelopmentStep }) {
  const editor = useRunEditor();
  const results = useRunContent(({ run }) => run.results);
  const [openId, setOpenId] = useState(() => nextPoint(editor.getState().content));
  const toggle = useCallback((id: string) => setOpenId((open) => (open === id ? null : id)), []);
  return (
    <LdSection eyebrow="MANUAL RESULTS · CHRONOGRAPH OPTIONAL" title="Every test point">
      {results.map((result, i) => (
        <PointPart
          hasCycles={step.kind === 'magazine_function'}
          isOpen={result.id === openId}
          key={result.id}
          nextId={results[i + 1]?.id}
          onOpen={toggle}
          place={i + 1}
          result={result}
        />
      ))}
    </LdSection>
  );
}
