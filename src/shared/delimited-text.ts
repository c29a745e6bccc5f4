/** The lines of a file that hold anything, each with the line breaks that its cells in quotes hold. */
export function filledLines(text: string): string[] {
  // Spreadsheets put a byte-order mark before the first.
  const lines = text.replace(/^\uFEFF/, '').split(/\r?\n/);
  const filled: string[] = [];
  // A quote that nothing closes leaves nothing that could close a later one: looking again would take hours.
  let mayClose = true;
  for (let i = 0; i < lines.length; i += 1) {
    const isLeftOpen: boolean = mayClose && endsInQuotes(lines[i]!, false);
    const last: number = isLeftOpen ? closingLine(lines, i) : i;
    mayClose &&= !isLeftOpen || last > i;
    const line = lines.slice(i, last + 1).join('\n');
    if (line.trim()) filled.push(line);
    i = last;
  }
  return filled;
}

/** Where the cell in quotes ends that the first line leaves open; a quote that nothing closes is a mere mark. */
function closingLine(lines: readonly string[], first: number): number {
  for (let i = first + 1; i < lines.length; i += 1) if (!endsInQuotes(lines[i]!, true)) return i;
  return first;
}

/** Only the quote that begins a cell opens it: one behind a number says inches. */
function endsInQuotes(line: string, beginsInQuotes: boolean): boolean {
  if (!line.includes('"')) return beginsInQuotes;
  let isQuoted = beginsInQuotes;
  let isCellEmpty = true;
  for (let i = 0; i < line.length; i += 1) {
    const character = line[i]!;
    if (character === '"') {
      if (isQuoted && line[i + 1] === '"') i += 1;
      else if (isQuoted || isCellEmpty) isQuoted = !isQuoted;
      isCellEmpty = false;
    } else if (!isQuoted) {
      isCellEmpty = ',;\t'.includes(character) || (isCellEmpty && character === ' ');
    }
  }
  return isQuoted;
}

/** The trimmed cells of one line. A delimiter between double quotes belongs to its cell; two quotes there are one. */
export function delimitedCells(line: string, delimiter: string): string[] {
  if (!line.includes('"')) return line.split(delimiter).map((cell) => cell.trim());
  const cells: string[] = [];
  let cell = '';
  let isQuoted = false;
  for (let i = 0; i < line.length; i += 1) {
    const character = line[i]!;
    if (character === '"') {
      if (isQuoted && line[i + 1] === '"') {
        cell += character;
        i += 1;
      } else {
        isQuoted = !isQuoted;
      }
    } else if (character === delimiter && !isQuoted) {
      cells.push(cell.trim());
      cell = '';
    } else {
      cell += character;
    }
  }
  cells.push(cell.trim());
  return cells;
}

/** Between the cells of a file, told by its first line: that is the header, or a spreadsheet's own "sep=;". */
export function delimiterOf(firstLine: string): string {
  const count = (delimiter: string) => firstLine.split(delimiter).length;
  const [commas, semicolons, tabs] = [count(','), count(';'), count('\t')];
  if (tabs > commas && tabs > semicolons) return '\t';
  return semicolons > commas ? ';' : ',';
}

/** A text in a table for spreadsheets. One that begins as a formula does would be worked out there. */
const asText = (text: string): string => (/^\s*[=+\-@]/.test(text) ? `'${text}` : text);

/** UTF-8 has no bytes for them: strict programs would refuse the whole table. */
const HALF_CHARACTERS = /[\ud800-\udfff]/gu;

/** A cell as it is written between commas; one that isn't set is empty, never 0. */
export function writtenCell(
  value: string | number | null | undefined,
  quotes: 'always' | 'where needed' = 'where needed',
): string {
  const text = typeof value === 'string' ? asText(value.replace(HALF_CHARACTERS, '')) : String(value ?? '');
  return quotes === 'always' || /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
