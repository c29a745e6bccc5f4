/** Why no revision was made, where the owner has said that they will change something first. */
export class NotSaved extends Error {
  constructor(
    message: string,
    /** The field that they are led to. */
    readonly mendAt: string,
  ) {
    super(message);
  }
}
