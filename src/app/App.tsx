import { thisPlatform } from '../platform/this-platform';
import { QuenlarkApp } from './QuenlarkApp';

export const App = () => <QuenlarkApp platform={thisPlatform} />;
