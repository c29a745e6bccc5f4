// How people count, in all languages that are read or heard here.

/** The words for 0 to 19, then those for 20, 30 and so on, each in counting order. Two ways to write one stand with a slash between them. */
const LANGUAGES = {
  english: [
    'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen',
    'twenty thirty forty/fourty fifty sixty seventy eighty ninety',
  ],
  afrikaans: [
    'nul een twee drie vier vyf ses sewe agt nege tien elf twaalf dertien veertien vyftien sestien sewentien agttien/agtien negentien',
    'twintig dertig veertig vyftig sestig sewentig tagtig negentig',
  ],
  german: [
    'null ein/eins zwei/zwo drei vier fünf sechs sieben acht neun zehn elf zwölf dreizehn vierzehn fünfzehn sechzehn siebzehn achtzehn neunzehn',
    'zwanzig dreißig/dreissig vierzig fünfzig sechzig siebzig achtzig neunzig',
  ],
  dutch: [
    'nul een/één twee drie vier vijf zes zeven acht negen tien elf twaalf dertien veertien vijftien zestien zeventien achttien negentien',
    'twintig dertig veertig vijftig zestig zeventig tachtig negentig',
  ],
  swedish: [
    'noll en/ett två tre fyra fem sex sju åtta nio tio elva tolv tretton fjorton femton sexton sjutton arton nitton',
    'tjugo trettio fyrtio femtio sextio sjuttio åttio nittio',
  ],
  norwegian: [
    'null en/ett to tre fire fem seks sju/syv åtte ni ti elleve tolv tretten fjorten femten seksten sytten atten nitten',
    'tjue/tyve tretti/tredive førti/fyrre femti seksti sytti åtti nitti',
  ],
  french: [
    'zéro un/une deux trois quatre cinq six sept huit neuf dix onze douze treize quatorze quinze seize dix-sept dix-huit dix-neuf',
    'vingt trente quarante cinquante soixante soixante-dix quatre-vingt/quatre-vingts quatre-vingt-dix',
  ],
  spanish: [
    'cero un/uno/una dos tres cuatro cinco seis siete ocho nueve diez once doce trece catorce quince dieciséis diecisiete dieciocho diecinueve',
    'veinte treinta cuarenta cincuenta sesenta setenta ochenta noventa',
  ],
  portuguese: [
    'zero um/uma dois/duas três quatro cinco seis sete oito nove dez onze doze treze catorze quinze dezasseis/dezesseis dezassete/dezessete dezoito dezanove/dezenove',
    'vinte trinta quarenta cinquenta sessenta setenta oitenta noventa',
  ],
  italian: [
    'zero un/uno/una due tre quattro cinque sei sette otto nove dieci undici dodici tredici quattordici quindici sedici diciassette diciotto diciannove',
    'venti trenta quaranta cinquanta sessanta settanta ottanta novanta',
  ],
} as const;

/**
 * Taken from the table's own keys, so that a language added there is known to the type and to the
 * list below without a second place to keep in step.
 */
export type CountingLanguage = keyof typeof LANGUAGES;
/**
 * `Object.keys` is typed as plain strings, hence the cast; the languages come in the order in
 * which the table has them.
 */
export const COUNTING_LANGUAGES = Object.keys(LANGUAGES) as CountingLanguage[];

/** What each word counts. */
export function countingWords(language: CountingLanguage): Map<string, number> {
  // Blanks part the numbers and slashes part the ways to write one, so a hyphenated word such as
  // "soixante-dix" stays whole. The cast says what `map` forgets: that each language has exactly
  // two texts, small numbers first and tens second.
  const [upToNineteen, tens] = LANGUAGES[language].map((words) =>
    words.split(' ').map((written) => written.split('/')),
  ) as [string[][], string[][]];
  // The value of a word is nothing but its position, and a word left out or added in the table
  // would shift the value of those behind it. "forty/fourty" stands at place 2 of the tens, so
  // both spellings get (2 + 2) * 10 = 40. Other ways to write a number share its position and
  // don't move what follows. Compound numbers such as 21 have no entry of their own, so whoever
  // reads them has to put them together. If a word stood twice in one language, the later value
  // would win.
  return new Map([
    ...upToNineteen.flatMap((ways, value) => ways.map((word) => [word, value] as const)),
    ...tens.flatMap((ways, place) => ways.map((word) => [word, (place + 2) * 10] as const)),
  ]);
}
