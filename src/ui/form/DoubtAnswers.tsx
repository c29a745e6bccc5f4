import { use, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button, buttonStyles } from '../Button';
import { FewAtFirst } from '../FewAtFirst';
import { textStyles } from '../styles/text';
import { outdoorColors as colors } from '../theme';
import { useEvent } from '../use-event';
import { useFormState } from './Form';
import { type FieldProblem, type FormField, isAboutOther, type KeptAnswer } from './fields';
import { KeptWords } from './kept-words';
import { type Sides, toldWithSide } from './sides';
import { asItCounts } from './typed-number';
import { asksForUnit } from './typed-unit';

/** What the answers to a doubt do, for whatever draws the field. */
export function useDoubtAnswers(field: FormField, text: string) {
  const { guide, enter, onStoodBy, onHeard, judge, leave } = useFormState();
  const { key, keyboard, options } = field;
  const keepWords = use(KeptWords);
  const entered = useRef<string>(undefined);
  // Whoever has just said which unit was meant isn't asked for another one.
  const settleUnit = useEvent(() => {
    const next = judge?.(field);
    if (next?.mayStand && asksForUnit(next.message)) guide.confirm(key, text, next.message);
  });
  useEffect(() => {
    if (text === entered.current) settleUnit();
  }, [text, settleUnit]);
  // What was said counts once the form is drawn with it.
  const [said, setSaid] = useState<KeptAnswer & { asked?: string }>();
  const judgeAnew = useEvent(() => {
    const next = judge?.(field);
    // The same question once more, with the same answers, would have no end.
    const isAnswered = said?.endsDoubt || next?.message === said?.asked;
    if (next?.mayStand && isAnswered) guide.confirm(key, text, next.message);
    else leave(field);
  });
  useEffect(() => {
    if (said) judgeAnew();
  }, [said, judgeAnew]);
  return {
    say: useEvent((answer: KeptAnswer) => {
      const { keeps, into = [] } = answer;
      const asked = guide.getState().problems[key]?.message;
      const untyped = into.find(({ text }) => text === undefined);
      const leads = answer.leads ?? (untyped && (() => guide.goTo(untyped.field.key)));
      if (leads) {
        leads();
        return;
      }
      guide.answer(() => {
        for (const each of keeps) keepWords(text, each);
        guide.forget(key);
        for (const { field, text = '' } of into) {
          enter(field, text);
          // A number may still be too much.
          if (!field.keyboard) guide.entered(field.key, text);
        }
        setSaid({ ...answer, asked });
      });
    }),
    confirm: useEvent(() =>
      guide.answer(() => {
        const { message, isAskedElsewhere, isPassing } = guide.getState().problems[key] ?? {};
        const isKept = isAskedElsewhere || !(keyboard || options || isPassing);
        if (message && isKept) keepWords(text, message);
        guide.confirm(key, text);
        onStoodBy?.(text, key);
        if (isPassing) onHeard?.(key, false);
      }),
    ),
    /** Enters what was meant. */
    change: useEvent((meant: string) =>
      guide.answer(() => {
        const { isPassing } = guide.getState().problems[key] ?? {};
        // The same text may stay, with another unit beside it.
        guide.forget(key);
        if (isPassing) {
          // More than this text goes with it.
          onHeard?.(key, true);
          return;
        }
        entered.current = meant;
        enter(field, meant);
      }),
    ),
  };
}

interface DoubtAnswersProps {
  problem: FieldProblem;
  /** What the field is called. */
  name: string;
  text: string;
  sides?: Sides;
  onStrong?: boolean;
  onConfirm: () => void;
  onChange: (meant: string) => void;
  onSay?: (answer: KeptAnswer) => void;
}

/** A question and its answers have room on one screen. The last one is that it is none of the others. */
export const FEW_ANSWERS = 3;

/** Beneath a paragraph, a button that repeats it says nothing more. */
const LONGEST_NAMED = 60;

/** The ways on from what is said of a text, if there are any. */
export function DoubtAnswers(props: DoubtAnswersProps) {
  const { problem, name, sides, onStrong, onConfirm, onChange, onSay } = props;
  const { answer, readings = [], instead, isSound = false, mayStand, answers = [] } = problem;
  const isAnswerable = mayStand || instead || answer || readings.length + answers.length > 0;
  if (!isAnswerable) return null;
  const told = (text: string) => (sides ? toldWithSide(text, sides) : text);
  const kept = told(asItCounts(props.text));
  const meant = instead && told(instead);
  const keep = mayStand && (problem.kept !== undefined || answers.length === 0) && (
    <Button
      accessibilityLabel={problem.kept ?? `Keep ${kept} as ${name}`}
      label={problem.kept ?? (kept.length > LONGEST_NAMED ? 'KEEP AS TYPED' : `KEEP ${kept}`)}
      onPress={onConfirm}
      onStrong={isSound && onStrong}
      style={styles.answer}
      variant={isSound ? 'secondary' : 'ghost'}
    />
  );
  return (
    <View style={[buttonStyles.buttonRow, styles.beneath]}>
      {isAboutOther(problem) && (
        <Text
          accessibilityRole="alert"
          aria-live="assertive"
          style={[textStyles.cardBody, styles.question, onStrong && styles.onStrong]}
        >
          {problem.message}
        </Text>
      )}
      {isSound && keep}
      {instead && meant && (
        <Button
          accessibilityLabel={`Change ${name} to ${meant}`}
          label={`CHANGE TO ${meant}`}
          onPress={() => onChange(instead)}
          onStrong={onStrong}
          style={styles.answer}
          variant={isSound ? 'ghost' : 'secondary'}
        />
      )}
      {[...readings, ...(answer ? [answer] : [])].map(({ label, enters }) => (
        <Button
          key={label}
          label={label}
          onPress={() => onChange(enters)}
          onStrong={onStrong}
          style={styles.answer}
          variant="secondary"
        />
      ))}
      <FewAtFirst few={FEW_ANSWERS} isInUse={(each) => each === answers.at(-1)} items={answers}>
        {(each) => (
          <Button
            key={each.label}
            label={each.label}
            onPress={() => onSay?.(each)}
            style={styles.answer}
            variant="ghost"
          />
        )}
      </FewAtFirst>
      {!isSound && keep}
    </View>
  );
}

const styles = StyleSheet.create({
  beneath: { marginTop: 8 },
  answer: { flexGrow: 1, maxWidth: '100%' },
  question: { width: '100%' },
  onStrong: { color: colors.textOnStrong },
});
