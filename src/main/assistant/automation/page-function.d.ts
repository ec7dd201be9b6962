// The build makes one self-contained function of each folder in page-scripts/page-functions; this is its text.
declare module 'page-function:*' {
  const source: string;
  export default source;
}
