import { OWNER } from '../harness';
import type { Phone } from './phone';

export async function signIn(phone: Phone, address: string) {
  await phone.type('Server address', address);
  await phone.type('Email address', OWNER.email);
  await phone.type('Password', OWNER.password);
  await phone.press('SIGN IN');
}

export async function openTab(phone: Phone, name: string) {
  await phone.press('Open app menu');
  await phone.press(name);
}
