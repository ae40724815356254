/** The address of a built file that a worker thread can run. */
declare module '*?thread' {
  const address: string;
  export default address;
}
