/** Made by the build: the address of the interpreter's memory after its start. */
declare module 'virtual:python-memory' {
  const address: string;
  export default address;
}
