import { useEffect, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import { createUnsavedForms } from '../../../core/unsaved-forms';
import { loadMadeSo } from '../../../records/charges/beside-own-loads';
import { createWarnedRounds } from '../../../records/charges/warned-rounds';
import { nameAmong } from '../../../records/names/name-among';
import type { Bullet } from '../../../records/parts/bullet-names';
import { bulletOf } from '../../../records/parts/surely-called';
import type { LoadProfile } from '../../../records/record-types';
import { withLinesNoted } from '../../../records/rounds/noted-lines';
import { NotedOfCharge } from '../../../records/screens/NotedOfCharge';
import { PublishedBeside } from '../../../records/screens/PublishedBeside';
import { readNumber } from '../../../shared/numbers';
import { Button } from '../../../ui/Button';
import { Form, useForm } from '../../../ui/form/Form';
import { FormFields } from '../../../ui/form/FormFields';
import { usePaneShown } from '../../../ui/PersistentRecordPane';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { useEvent } from '../../../ui/use-event';
import { AS_IT_IS_NOW, AS_IT_WAS, recipeThen } from '../../batch/recipe-then';
import { asHeldNow, otherRecipeNotice, recipeOf, type SeenRecipe } from '../../batch/seen-recipe';
import {
  type BegunQuickForm,
  begunQuickForms,
  lastQuickForm,
  nextQuickForm,
  QUICK_FORM,
  readQuickForm,
  showQuickFormFirst,
} from '../../book/kept-quick-forms';
import { loadBesideOthers } from '../../book/load-names';
import { settleQuickMove } from '../../book/move-quick-form';
import {
  emptyForm,
  isAskedOfLoad,
  knownOfQuick,
  QUICK_LINES,
  quickBatchRefusal,
  twinOfQuick,
} from '../../book/quick-batch';
import { otherLoadDoubt } from '../../editor/other-load';
import { createReloading } from '../../reloading';
import { LoadInWords } from '../LoadInWords';
import { useKnownForBatch } from '../use-known-for-batch';
import { BegunQuickBatches } from './BegunQuickBatches';

interface QuickBatchFormProps {
  load: LoadProfile;
  /** Solutions go on with this one. */
  inUse: LoadProfile;
}

/** A few values for a whole batch of this load, without a form of its own. What was typed outlives a look elsewhere, and another batch. */
export function QuickBatchForm(props: QuickBatchFormProps) {
  const unsaved = useSubject(createUnsavedForms);
  const { id } = props.load;
  const [name, setName] = useState(() => lastQuickForm(unsaved, id));
  const begin = useEvent(() => setName(nextQuickForm(unsaved, id)));
  const book = useSubject(createReloading);
  const isNextAsked = useStore(book, (desk) => desk.isNextAsked);
  useEffect(() => {
    if (!isNextAsked) return;
    begin();
    book.beganNextBatch();
  }, [isNextAsked, begin, book]);
  return <OneQuickForm key={name} {...props} name={name} onBegin={begin} onGoOn={setName} />;
}

interface OneQuickFormProps extends QuickBatchFormProps {
  /** Under which it is kept. */
  name: string;
  /** The next batch gets a form of its own. */
  onBegin: () => void;
  /** Shows another one of this load. */
  onGoOn: (name: string) => void;
}

function OneQuickForm({ load, inUse, name, onBegin, onGoOn }: OneQuickFormProps) {
  const { saveManualBatch, beginQuickBatch } = useSubject(createReloading);
  const unsaved = useSubject(createUnsavedForms);
  const { documents, platform } = useCore();
  const warned = useSubject(createWarnedRounds).getState;
  const [{ typed, held, moved = {} }, setBegun] = useState(() => readQuickForm(unsaved, name));
  const findOthers = () => begunQuickForms(unsaved).filter((form) => form.name !== name);
  const [others, setOthers] = useState(findOthers);
  const loadName = useDocument((document) => loadBesideOthers(document, load.id));
  const nameInUse = useDocument((document) => nameAmong('load', inUse, document));
  const now = useMemo(() => recipeOf(load), [load]);
  const { recipe, compared } = useMemo(
    () => (held ? asHeldNow(held, now) : { recipe: now, compared: now }),
    [held, now],
  );
  const seenLoad = useMemo(() => withLinesNoted(load, { ...load, ...recipe }), [load, recipe]);
  const blank = emptyForm(recipe);
  const texts = { ...blank, ...typed };
  const ofLoad = useKnownForBatch({ loadId: load.id, load: seenLoad });
  const known = useKnownForBatch({ loadId: load.id, load: seenLoad, powder: texts.powder });
  // A load may hold more than is published, or than the powder takes that is in its jar by now: whoever loads more of it is asked once more.
  const isAskedAnew = texts.charge !== '' && isAskedOfLoad(recipe.powderChargeGrains, ofLoad);
  function keep({ typed, ...beside }: Omit<BegunQuickForm, 'name' | 'loadId'>) {
    const loadId = load.id;
    setBegun({ name, loadId, typed, ...beside });
    unsaved.keep(name, { ...typed, ...beside, loadId });
  }
  const twin = useDocument((document) => twinOfQuick(document, load, texts));
  const twinsLoad = useDocument((document) =>
    twin && twin.loadId !== load.id ? loadBesideOthers(document, twin.loadId) : '',
  );
  const madeBy = useDocument(({ loads }) =>
    loadMadeSo(readNumber(texts.charge) ?? 0, texts.powder, seenLoad, loads),
  );
  const nameOfMade = useDocument((document) => (madeBy ? loadBesideOthers(document, madeBy.id) : ''));
  // Somebody may type on before they answer a question: what is typed by then goes along.
  /** What was typed is of another load. */
  const moveTo = useEvent((other: LoadProfile) => {
    const ports = { document: documents.latest(), dialogs: platform.dialogs };
    settleQuickMove(other, { name, loadId: load.id, typed, held }, ports, ({ typed, ...beside }) => {
      unsaved.keep(nextQuickForm(unsaved, other.id), { ...typed, ...beside, loadId: other.id });
      unsaved.keep(name, null);
      setBegun({ name, loadId: load.id, typed: {} });
      beginQuickBatch(other.id);
    });
  });
  const takeBullet = useEvent((bullet: Bullet) =>
    keep({ typed, held: { ...held, recipe: { ...recipe, ...bulletOf(bullet) }, compared }, moved }),
  );
  const form = useForm({
    name: QUICK_FORM,
    lines: QUICK_LINES,
    texts,
    known: isAskedAnew ? { ...blank, charge: '' } : blank,
    subject: knownOfQuick(known, texts, {
      ...{ asLoad: ofLoad, moved, twin, twinsLoad },
      madeBy: madeBy && { name: nameOfMade, move: () => moveTo(madeBy) },
      otherLoadIn: (at) => otherLoadDoubt({ ...texts, loadId: load.id }, at, documents.latest(), moveTo),
      takeBullet,
    }),
    knownSubject: knownOfQuick(ofLoad, blank, { asLoad: ofLoad }),
    units: useDocument(({ settings }) => settings),
    onEnter: (key, text) =>
      keep({
        typed: { ...typed, [key]: text },
        held: { recipe, compared, saidOfDay: held?.saidOfDay },
        moved: { ...moved, [key]: undefined },
      }),
  });
  function save() {
    // What can't stand is refused below; what may stand is asked about beside its field.
    if (!quickBatchRefusal(texts, load) && !form.check()) return;
    if (!saveManualBatch(texts, { loadId: load.id, recipe, mend: () => void form.check() })) return;
    setBegun({ name, loadId: load.id, typed: {} });
    unsaved.keep(name, null);
  }
  function takeNow() {
    const { charge: _, powder: __, ...others } = typed;
    keep({ typed: others, held: { recipe: now, compared: now, saidOfDay: texts.date } });
  }
  function goOnWith(form: BegunQuickForm) {
    if (form.loadId === load.id) onGoOn(form.name);
    else {
      showQuickFormFirst(unsaved, form);
      beginQuickBatch(form.loadId);
    }
  }
  function takeAlong(form: BegunQuickForm) {
    const ports = { document: documents.latest(), dialogs: platform.dialogs };
    settleQuickMove(load, form, ports, (moved) => {
      keep(moved);
      unsaved.keep(form.name, null);
      setOthers(findOthers());
    });
  }
  const isBlank = Object.keys(typed).length === 0;
  const isShown = usePaneShown();
  // Whoever comes back by a tab means the load in use, unless something was typed here.
  useEffect(() => {
    if (!isShown && isBlank && load.id !== inUse.id) beginQuickBatch('');
  }, [isShown, isBlank, load.id, inUse.id, beginQuickBatch]);
  // Whoever has typed a charge isn’t asked which one of their load it is.
  const { powderChargeGrains } = typed.charge ? now : recipe;
  const isOther = held && otherRecipeNotice({ ...held, recipe: { ...held.recipe, powderChargeGrains } }, now);
  const otherRecipe = isOther && otherRecipeNotice(held, now);
  const typedParts = [
    ...(typed.powder === undefined ? [] : (['powder'] as const)),
    ...(typed.charge === undefined ? [] : (['powderChargeGrains'] as const)),
  ];
  const ofDay = held?.saidOfDay === texts.date ? undefined : recipeThen(recipe, load, texts.date, typedParts);
  const sayOfDay = (said: SeenRecipe) =>
    keep({ typed, held: { recipe: said, compared, saidOfDay: texts.date }, moved });
  const bar = otherRecipe
    ? {
        error: otherRecipe,
        save: {
          label: 'KEEP MINE',
          onPress: () => keep({ typed, held: { recipe, compared: now, saidOfDay: texts.date }, moved }),
        },
        cancel: { label: 'TAKE THE NEW', onPress: takeNow },
      }
    : ofDay
      ? {
          error: ofDay.message,
          save: { label: AS_IT_WAS, onPress: () => sayOfDay(ofDay.then) },
          cancel: { label: AS_IT_IS_NOW, onPress: () => sayOfDay(recipe) },
        }
      : {
          save: { label: 'SAVE QUICK BASIC BATCH', onPress: save },
          cancel: isBlank ? undefined : { label: 'ANOTHER BATCH', onPress: onBegin },
        };
  return (
    <Form bar={bar} form={form}>
      <View style={cardStyles.recordCard}>
        <Text accessibilityRole="header" style={textStyles.cardTitle}>
          Quick BASIC BATCH — ENTER IN APP
        </Text>
        <Text style={textStyles.cardBody}>
          This fixed quick form saves typed values as manual evidence. To choose your own measurements, select
          BASIC BATCH above and tap ENTER IN APP.
        </Text>
        <Text style={[textStyles.cardBody, { fontWeight: '700' }]}>Load: {loadName}</Text>
        {load.id !== inUse.id && (
          <>
            <Text style={textStyles.cardBody}>Solutions go on with {nameInUse}.</Text>
            {!others.some(({ loadId }) => loadId === inUse.id) && (
              <Button
                compact
                label={`NEW BATCH OF ${nameInUse.toUpperCase()}`}
                onPress={() => beginQuickBatch('')}
                variant="ghost"
              />
            )}
          </>
        )}
        <BegunQuickBatches
          forms={others}
          loadId={load.id}
          loadName={loadName}
          onChange={() => setOthers(findOthers())}
          onGoOn={goOnWith}
          onTake={isBlank ? takeAlong : undefined}
        />
        <LoadInWords loadId={load.id} />
        <PublishedBeside
          dialogs={platform.dialogs}
          documents={documents}
          grains={readNumber(texts.charge) ?? 0}
          known={known}
          warned={warned}
        />
        <NotedOfCharge grains={readNumber(texts.charge) ?? 0} known={known} />
        <FormFields lines={QUICK_LINES} />
      </View>
    </Form>
  );
}
