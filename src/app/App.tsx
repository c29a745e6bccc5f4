import { QuenlarkApp } from './QuenlarkApp';
import { thisPlatform } from './this-platform';

export const App = () => <QuenlarkApp platform={thisPlatform} />;
