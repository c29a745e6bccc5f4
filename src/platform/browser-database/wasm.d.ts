/**
 * Lets TypeScript import a `.wasm` file as a string address.
 */
declare module '*.wasm' {
  const address: string;
  export default address;
}
