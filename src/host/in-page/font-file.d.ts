// The bundler turns a font file into a data address.
declare module '*.woff2?inline' {
  const address: string;
  export default address;
}
