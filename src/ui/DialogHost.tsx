/** The phone shows its own dialogs. */
export function DialogHost() {
  return null;
}
