import { LdButton } from '../../../ui/strong/LdButton';
import type { TemplateActions } from './use-template-actions';

interface TemplateButtonProps {
  actions: TemplateActions;
  label: string;
  danger?: boolean;
  /** The place that tells how it ended. */
  toldAt: string;
  doing: string;
  work: () => Promise<void>;
  done: string;
}

/** Does one thing with a template on the server. */
export function TemplateButton({
  actions,
  label,
  danger = false,
  toldAt,
  doing,
  work,
  done,
}: TemplateButtonProps) {
  return (
    <LdButton
      danger={danger}
      disabled={actions.isOff}
      label={label}
      onPress={() => actions.start(toldAt, doing, work, done)}
      primary={!danger}
    />
  );
}
