import type { LocalData } from '../../document/local-data';
import { linkedName, rifleOfLoad } from '../../records/former-records';
import { nameAmong } from '../../records/name-among';

/** A load as it is told apart where batches of several may be meant: "Fielding 174 for No. 4 (.303 British)". */
export function loadBesideOthers(document: LocalData, loadId: string): string {
  const { loads, settings } = document;
  const load = loads.find(({ id }) => id === loadId);
  const name = load
    ? nameAmong('load', load, { loads, settings })
    : linkedName(document, 'load', loadId) || 'a deleted load';
  const rifle = rifleOfLoad(document, loadId);
  return rifle ? `${name} for ${rifle}` : name;
}
