import { keepPage } from '../platform/offline-page.web';
import { thisPlatform } from '../platform/this-platform';
import { addBrowserTypefaces } from '../ui/browser-typefaces';
import { QuenlarkApp } from './QuenlarkApp';
import { WidgetPage } from './WidgetPage';

addBrowserTypefaces();

/** Only pages of the development server and of the local one show every widget on "/?widgets". */
const inDevelopment = __DEV__ || '__TALLOWVANE_API_URL__' in globalThis;
const widgetsWanted = inDevelopment && location.search === '?widgets';

if (!__DEV__) keepPage();

// SQLite and the files are fetched while the first picture is drawn. The start tells what may be wrong with them.
if (!widgetsWanted) thisPlatform.databases.ready().catch(() => {});

export const App = () => (widgetsWanted ? <WidgetPage /> : <QuenlarkApp platform={thisPlatform} />);
