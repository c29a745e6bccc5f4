import type { DialogButton, Dialogs } from '../platform/dialogs';
import { errorText } from '../shared/error-text';

/** Something that the user is told. */
export interface Notice {
  title: string;
  message: string;
}

/** Something that the user answers with its own button, or leaves as it is. */
export interface Question extends Notice {
  confirm: string;
  cancel?: string;
  isDestructive?: boolean;
  /** The way back is the main button: whoever presses that out of habit has changed nothing. */
  isCancelFirst?: boolean;
  /** A third way, between the two. */
  another?: DialogButton;
}

type Asker = Pick<Dialogs, 'show'>;

/** Does it only when the user says so; whatever else closes the question is a no. */
export function ask(dialogs: Asker, question: Question, onConfirm: () => void, onCancel?: () => void): void {
  const { title, message, confirm, cancel = 'CANCEL', isDestructive, isCancelFirst, another } = question;
  dialogs.show({
    title,
    message,
    dismissable: true,
    onDismiss: onCancel,
    buttons: [
      { label: cancel, look: isCancelFirst ? undefined : 'cancel', onPress: onCancel },
      ...(another ? [another] : []),
      { label: confirm, look: isDestructive ? 'destructive' : undefined, onPress: onConfirm },
    ],
  });
}

export const isConfirmed = (dialogs: Asker, question: Question): Promise<boolean> =>
  new Promise((answer) => {
    ask(
      dialogs,
      question,
      () => answer(true),
      () => answer(false),
    );
  });

/**
 * Asks before something is saved what only its owner knows. The first answer is the main button: pressed out of habit, it may cost a
 * question, and no wrong clicks.
 */
export const askWhich = (
  dialogs: Asker,
  notice: Notice,
  answers: Readonly<Record<string, () => void>>,
): void =>
  dialogs.show({
    ...notice,
    buttons: [
      { label: 'KEEP EDITING', look: 'cancel' },
      ...Object.entries(answers).map(([label, onPress]) => ({ label, onPress })),
    ],
  });

/** Gives up what was typed only when the user says so. */
export const askToDiscard = (dialogs: Asker, discard: () => void): void =>
  ask(
    dialogs,
    {
      title: 'Discard unsaved changes?',
      message: 'Your edits have not been saved. Keep editing to retain them, or discard only these edits.',
      confirm: 'DISCARD CHANGES',
      cancel: 'KEEP EDITING',
      isDestructive: true,
    },
    discard,
  );

/** What to say of a failure: its own sentence, else the one given. */
export const failureNotice = (error: unknown, { title, message }: Notice): Notice => ({
  title,
  message: errorText(error, message),
});
