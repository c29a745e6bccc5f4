import { listOf, textOf } from '../shared/stored-values';
import type { DocumentSettings } from './local-data';

/** The e-mail that the account has, and those that it had: other phones may still know it by one of them. */
export interface OwnerAddresses {
  ownerUserId?: string;
  formerOwnerUserIds?: string[];
}

export const ownerName = (value: unknown): string => textOf(value).trim().toLowerCase();

/** Every name under which the settings know their account, the current one first. */
export function ownerNames(settings: OwnerAddresses): string[] {
  return [settings.ownerUserId, ...listOf(settings.formerOwnerUserIds)].map(ownerName).filter(Boolean);
}

/** The settings after the account's e-mail has changed. The address it had stays known as the account's own. */
export function withOwnerAddress(settings: DocumentSettings, email: string): DocumentSettings {
  return { ...settings, ...addressesOf(ownerName(email), ownerNames(settings)) };
}

function addressesOf(current: string, names: readonly string[]): OwnerAddresses {
  const former = [...new Set(names)].filter((name) => name !== current);
  return { ownerUserId: current || undefined, formerOwnerUserIds: former.length > 0 ? former : undefined };
}

/** Of two copies of the settings, the one that calls the other's address a former one has the present one. */
export function mergedOwner(local: OwnerAddresses, remote: OwnerAddresses): OwnerAddresses {
  const calls = (settings: OwnerAddresses, address: string) =>
    listOf(settings.formerOwnerUserIds).map(ownerName).includes(address);
  const localAddress = ownerName(local.ownerUserId);
  const remoteAddress = ownerName(remote.ownerUserId);
  const isRemoteNewer = calls(remote, localAddress) && !calls(local, remoteAddress);
  const address = isRemoteNewer ? remoteAddress : localAddress || remoteAddress;
  return addressesOf(address, [...ownerNames(local), ...ownerNames(remote)]);
}
