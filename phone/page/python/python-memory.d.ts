/** Created by the build: the URL of the interpreter's memory snapshot. */
declare module 'virtual:python-memory' {
  const address: string;
  export default address;
}
