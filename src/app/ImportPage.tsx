import { ChronographImport } from '../chronograph/screens/ChronographImport';
import { FormPage } from '../ui/form/FormPage';
import { SafetyNote } from './SafetyNote';

/** The page goes to what was read from a file as soon as it is there. */
export function ImportPage({ shown }: { shown: boolean }) {
  return (
    <FormPage>
      <ChronographImport shown={shown} />
      <SafetyNote />
    </FormPage>
  );
}
